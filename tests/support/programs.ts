import { existsSync } from 'node:fs';
import { delimiter, join } from 'node:path';

/** What some tests use of the machine, by the name of their project in vitest.config.ts. */
const PROGRAMS = {
  mysql: { names: ['mariadbd'], debianPackage: 'mariadb-server' },
  // The one without windows is twice as fast.
  browser: {
    names: ['chromium-headless-shell', 'chromium', 'chromium-browser', 'google-chrome'],
    debianPackage: 'chromium-headless-shell',
  },
};

// Debian keeps servers in /usr/sbin, which an ordinary user's PATH leaves out.
const FOLDERS = [...(process.env.PATH ?? '').split(delimiter), '/usr/sbin'];

export function findProgram(project: keyof typeof PROGRAMS) {
  const files = PROGRAMS[project].names.flatMap(name => FOLDERS.map(folder => join(folder, name)));
  return files.find(file => existsSync(file));
}

/** The projects that cannot run on this machine, with the Debian package that each of them lacks. */
export function missingPrograms() {
  return (['mysql', 'browser'] as const)
    .filter(project => !findProgram(project))
    .map(project => ({ project, debianPackage: PROGRAMS[project].debianPackage }));
}
