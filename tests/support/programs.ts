import { existsSync } from 'node:fs';
import { delimiter, join } from 'node:path';

/**
 * Programs that some tests need, by the name of their project in vitest.config.ts or with `project`. The first of the
 * names suits the tests best, and is the one in the Debian package.
 */
const PROGRAMS = {
  mysql: { names: ['mariadbd'], debianPackage: 'mariadb-server' },
  // The headless shell is twice as fast as the others.
  browser: {
    names: ['chromium-headless-shell', 'chromium', 'chromium-browser', 'google-chrome'],
    debianPackage: 'chromium-headless-shell',
  },
  firefox: { names: ['firefox-esr', 'firefox'], debianPackage: 'firefox-esr' },
  webkit: { names: ['WebKitWebDriver'], debianPackage: 'webkit2gtk-driver' },
  screen: { names: ['Xvfb'], debianPackage: 'xvfb', project: 'webkit' },
};

// Debian installs servers in /usr/sbin, which is not in the PATH of ordinary users.
const FOLDERS = [...(process.env.PATH ?? '').split(delimiter), '/usr/sbin'];

/** Path of the installed program, or undefined. */
export const findProgram = (program: keyof typeof PROGRAMS) => findFile(PROGRAMS[program].names);

const findFile = (names: readonly string[]) =>
  names.flatMap(name => FOLDERS.map(folder => join(folder, name))).find(file => existsSync(file));

/** Test projects that cannot run on this machine, with the missing Debian packages. */
export const missingPrograms = () =>
  Object.entries(PROGRAMS)
    .filter(([, { names }]) => !findFile(names))
    .map(([project, program]) => ({ project, ...program }));

/** Debian packages that are still missing to run all tests at full speed. */
export const usefulPackages = () =>
  Object.values(PROGRAMS)
    .filter(({ names }) => !findFile(names.slice(0, 1)))
    .map(({ debianPackage }) => debianPackage);
