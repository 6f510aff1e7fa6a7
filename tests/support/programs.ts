import { existsSync } from 'node:fs';
import { delimiter, join } from 'node:path';

/**
 * What some tests use of the machine, by the name of their project in vitest.config.ts, unless it is named here. The
 * Debian package brings the first of the names, which suits them best.
 */
const PROGRAMS = {
  mysql: { names: ['mariadbd'], debianPackage: 'mariadb-server' },
  // The one without windows is twice as fast.
  browser: {
    names: ['chromium-headless-shell', 'chromium', 'chromium-browser', 'google-chrome'],
    debianPackage: 'chromium-headless-shell',
  },
  firefox: { names: ['firefox-esr', 'firefox'], debianPackage: 'firefox-esr' },
  webkit: { names: ['WebKitWebDriver'], debianPackage: 'webkit2gtk-driver' },
  screen: { names: ['Xvfb'], debianPackage: 'xvfb', project: 'webkit' },
};

// Debian keeps servers in /usr/sbin, which an ordinary user's PATH leaves out.
const FOLDERS = [...(process.env.PATH ?? '').split(delimiter), '/usr/sbin'];

export const findProgram = (program: keyof typeof PROGRAMS) => findFile(PROGRAMS[program].names);

const findFile = (names: readonly string[]) =>
  names.flatMap(name => FOLDERS.map(folder => join(folder, name))).find(file => existsSync(file));

/** The projects that cannot run on this machine, with the Debian package that each of them lacks. */
export const missingPrograms = () =>
  Object.entries(PROGRAMS)
    .filter(([, { names }]) => !findFile(names))
    .map(([project, program]) => ({ project, ...program }));

/** What makes a Debian machine run all tests, and as fast as it can. */
export const usefulPackages = () =>
  Object.values(PROGRAMS)
    .filter(({ names }) => !findFile(names.slice(0, 1)))
    .map(({ debianPackage }) => debianPackage);
