/*
 * Starts the server and `npm start` as real processes and checks how they begin, fail and end:
 * faulty settings, installation of packages, builds of the client, rights of files, taken ports,
 * absent databases, signals and the log. The tests for packages and builds work in small folders
 * made by `unpack`, where fake programs stand in for npm and Vite and can be told to fail at a
 * chosen moment. Counter files and leftover folders then show what a start has done. All folders
 * lie in one temporary directory, so their names have to differ.
 */
import { spawn, spawnSync } from 'node:child_process';
import { once } from 'node:events';
import {
  chmodSync,
  copyFileSync,
  cpSync,
  existsSync,
  mkdirSync,
  mkdtempSync,
  openSync,
  readdirSync,
  readFileSync,
  rmSync,
  statSync,
  symlinkSync,
  utimesSync,
  writeFileSync,
} from 'node:fs';
import { type AddressInfo, createServer } from 'node:net';
import { tmpdir } from 'node:os';
import { dirname, join } from 'node:path';
import { setTimeout as pause } from 'node:timers/promises';
import jwt from 'jsonwebtoken';
import { createServer as createMysqlServer } from 'mysql2';
import { afterAll, expect, onTestFinished, test, vi } from 'vitest';
import { freePort } from '../support/freePort.ts';
import { ROOT } from '../support/root.ts';
import { runEntry, startServer } from '../support/serverProcess.ts';

const directory = mkdtempSync(join(tmpdir(), 'vantiro-start-'));
afterAll(() => rmSync(directory, { recursive: true, force: true }));

const sqlite = { DB_DIALECT: 'sqlite', DB_STORAGE: join(directory, 'shop.sqlite') };

// `setting` is what the message has to contain. That is mostly the variable's name, but for the
// database file it is the path, and for the port that cannot be opened it is a usable example.
test.for([
  { problem: 'no token secret', setting: 'JWT_SECRET', environment: { JWT_SECRET: '' } },
  { problem: 'an unknown run mode', setting: 'RUN_MODE', environment: { RUN_MODE: 'staging' } },
  { problem: 'an impossible port', setting: 'PORT', environment: { PORT: '70000' } },
  { problem: 'a port that it may not open', setting: 'PORT=8080', environment: { PORT: '/proc/shop' } },
  { problem: 'a port that is none', setting: 'PORT', environment: { PORT: '30OO' } },
  { problem: 'an unknown database', setting: 'DB_DIALECT', environment: { DB_DIALECT: 'sqlit' } },
  {
    problem: 'a nameless proxy',
    setting: 'TRUSTED_PROXIES',
    environment: { TRUSTED_PROXIES: '10.0.0.5, ?' },
  },
  { problem: 'a lifetime without a unit', setting: 'JWT_EXPIRES_IN', environment: { JWT_EXPIRES_IN: '24' } },
  { problem: 'a Spanish lifetime', setting: 'JWT_EXPIRES_IN', environment: { JWT_EXPIRES_IN: '12 horas' } },
  { problem: 'an unknown zone', setting: 'Bogota', environment: { LUMIDORA_BUSINESS_TIME_ZONE: 'Bogota' } },
  {
    problem: 'an unreadable offset',
    setting: 'LUMIDORA_SQLITE_TIME_MODIFIER',
    environment: { LUMIDORA_SQLITE_TIME_MODIFIER: '5 horas' },
  },
  { problem: 'no place for its file', setting: directory, environment: { DB_STORAGE: directory } },
])('with $problem the web entry ends with status 1 and names $setting', async ({ setting, environment }) => {
  const PORT = String(await freePort());
  // The values of the row come last, so they can replace the valid port and database.
  const { status, output } = await runEntry('server/bin/www.ts', { ...sqlite, PORT, ...environment });
  expect(status).toBe(1);
  // The whole output has to be one line, so a stack trace or a second message fails the test.
  expect(output.trim().split('\n')).toEqual([expect.stringContaining(setting)]);
});

/** Drops root rights, as root may write to a read-only folder. */
const AS_OTHER_USER = 'if (process.getuid() === 0) process.setuid(65534);';
/**
 * Replaces what the script sees as its Node.js version, while the real one keeps running it.
 */
const ON_OLD_NODE = "Object.defineProperty(process, 'versions', { value: { node: '12.22.9' } });";

test.for([
  { problem: 'no right to write', before: AS_OTHER_USER, sentence: 'may not write to' },
  { problem: 'an old Node.js', before: ON_OLD_NODE, sentence: 'needs Node.js 16 or newer' },
])('with $problem "npm start" installs nothing and says so in one sentence', ({ before, sentence }) => {
  const folder = unpack(sentence, { 'package-lock.json': WANTED });
  // The script is copied so that it is found and readable in the folder after the rights are
  // dropped.
  copyFileSync(join(ROOT, 'scripts/run.cjs'), join(folder, 'run.cjs'));
  // `mkdtempSync` makes a directory that only its owner can enter, so the other user could not
  // reach the folder inside.
  chmodSync(directory, 0o755);
  chmodSync(folder, 0o555);
  const { status, stderr } = run(folder, '-e', `${before} require('./run.cjs')`);
  // Writable again, as otherwise the files in it could not be deleted at the end without root
  // rights.
  chmodSync(folder, 0o755);
  expect(status).toBe(1);
  expect(stderr.trim().split('\n')).toEqual([expect.stringContaining(sentence)]);
});

test('with unreadable settings "npm start" names their file', () => {
  const folder = join(directory, 'unreadable');
  // A directory in place of the file exists but cannot be read as one, which fails even for root.
  mkdirSync(join(folder, '.env'), { recursive: true });
  const { status, stderr } = run(folder, join(ROOT, 'scripts/start.ts'));
  expect(status).toBe(1);
  expect(stderr.trim().split('\n')).toEqual([expect.stringContaining(join(folder, '.env'))]);
});

/** Fake Vite: counts its builds, and ends unfinished if the file `fail` exists. */
const FAKE_VITE = `
  const { appendFileSync, existsSync, mkdirSync, writeFileSync } = require('node:fs');
  const folder = process.argv[process.argv.indexOf('--outDir') + 1];
  mkdirSync(folder, { recursive: true });
  writeFileSync(folder + '/index.html', '');
  appendFileSync('builds', 'x');
  if (existsSync('fail')) process.exit(1);`;

test('"npm start" rebuilds the client when the last build failed or the sources have changed', () => {
  const folder = unpack('client', {
    'node_modules/vite/bin/vite.js': FAKE_VITE,
    'public/index.html': '',
    fail: '',
    // An invalid port ends the start right after the build.
    '.env': 'PORT=none\n',
  });
  // Each build appends one character to the file, so its length is the number of builds so far.
  // The start itself always ends with 1 because of the port.
  const buildsAfterStart = () => {
    expect(run(folder, join(ROOT, 'scripts/start.ts')).status).toBe(1);
    return readFileSync(join(folder, 'builds'), 'utf8').length;
  };
  // The fake writes its `index.html` even when it fails, so the mere presence of that file must
  // not count as a finished build.
  expect([buildsAfterStart(), buildsAfterStart()]).toEqual([1, 2]);
  rmSync(join(folder, 'fail'));
  // The third build succeeds, and the next start finds nothing to do.
  expect([buildsAfterStart(), buildsAfterStart()]).toEqual([3, 3]);
  const sources = ['client/app/main.tsx', 'shared/amounts.ts', 'public/index.html', 'package-lock.json'];
  for (const [index, source] of sources.entries()) {
    // The new text gets the same old modification time as before, so a comparison of times would
    // miss it. The expected counts are 4, 5, 6 and 7.
    unpack('client', { [source]: 'new' });
    expect(buildsAfterStart(), source).toBe(4 + index);
  }
});

/**
 * One package brings a `node` program of its own, whose absence some cases below provoke.
 */
const PACKAGES = {
  'node_modules/node-here': { version: '26.0.0', bin: { node: 'node' } },
  'node_modules/vite': { version: '2.0.0' },
};
const INSTALLED = JSON.stringify({ packages: PACKAGES });
/**
 * The list of wanted packages also names one for another system. It is never installed here, and
 * its absence must not cause an installation at each start.
 */
const WANTED = JSON.stringify({
  packages: { '': {}, ...PACKAGES, 'node_modules/vite-elsewhere': { version: '2.0.0', os: ['elsewhere'] } },
});

/**
 * The paths show that it runs one folder below the version's folder. It records the run, copies
 * one package, then runs the code in `trouble`, and copies the rest only after that. A failure
 * therefore strikes a half-finished installation. The code in `trouble` can use the functions
 * imported here.
 */
const FAKE_NPM = `
  const { appendFileSync, cpSync, existsSync, readFileSync, writeFileSync } = require('node:fs');
  appendFileSync('../installs', 'x');
  cpSync('../registry/vite', 'node_modules/vite', { recursive: true });
  if (existsSync('../trouble')) eval(readFileSync('../trouble', 'utf8'));
  cpSync('../registry', 'node_modules', { recursive: true });`;

/**
 * Makes a folder with everything a start needs: the wanted list, the fake npm and a `registry`
 * that holds the packages to install. Entries in `files` replace the defaults.
 */
function unpackVersion(name: string, files: Record<string, string>) {
  const folder = unpack(name, {
    'package.json': '{}',
    'package-lock.json': WANTED,
    'npm.cjs': FAKE_NPM,
    'registry/.package-lock.json': INSTALLED,
    'registry/node-here/package.json': '',
    'registry/vite/package.json': 'new',
    'scripts/nothing.ts': '',
    installs: '',
    ...files,
  });
  // `unpack` writes only text, so the program is linked to the running Node.js afterwards.
  symlinkSync(process.execPath, join(folder, 'registry/node-here/node'));
  return folder;
}

function startVersion(folder: string, ...options: string[]) {
  // `run` passes on the environment of the test, so the start finds the fake npm through this
  // variable. It is restored right after, because later tests share the process.
  vi.stubEnv('npm_execpath', join(folder, 'npm.cjs'));
  const { status, stderr } = run(folder, ...options, join(ROOT, 'scripts/run.cjs'), 'nothing');
  vi.unstubAllEnvs();
  return { status, stderr: stderr.trim() };
}

// The first replacement hits the version of `vite`, since `26.0.0` does not contain `2.0.0`. The
// third list is JSON cut off after 20 characters, and the fourth is complete although no package
// lies beside it.
test.for([
  { packages: 'no packages', list: '{"packages":{}}' },
  { packages: 'an older package', list: INSTALLED.replace('2.0.0', '1.0.0') },
  { packages: 'half a list of packages', list: INSTALLED.slice(0, 20) },
  { packages: 'a list of packages that are gone', list: INSTALLED },
])('with $packages "npm start" installs all of them, and nothing the next time', ({ packages, list }) => {
  const folder = unpackVersion(packages, { 'node_modules/.installed.json': list });
  expect([startVersion(folder).status, startVersion(folder).status]).toEqual([0, 0]);
  // One character stands for one run of npm, so the second start has installed nothing.
  expect(readFileSync(join(folder, 'installs'), 'utf8')).toBe('x');
});

/** Gives the signal that ends npm time to arrive. */
const WAIT = 'Atomics.wait(new Int32Array(new SharedArrayBuffer(4)), 0, 0, 10_000)';
/**
 * Here npm ends with status 0 and a list without packages, so success has to be judged by what was
 * installed and not by the status.
 */
const WITHOUT_NODE = `writeFileSync('node_modules/.package-lock.json', '{"packages":{}}'); process.exit()`;

// The sentence depends on how npm ends: by the error code in its output, by SIGKILL, or by a
// status of 0 without a finished installation. In the last two cases the signal goes to the
// parent, the start itself: SIGKILL leaves it no time to react, while after SIGHUP it can still
// report the interruption.
test.for([
  {
    end: 'no internet',
    trouble: 'throw "EAI_AGAIN"',
    sentence: 'the internet cannot be reached. The version',
  },
  { end: 'an optional package missing', trouble: WITHOUT_NODE, sentence: 'the internet cannot be reached.' },
  { end: 'a full disk', trouble: 'throw "ENOSPC"', sentence: 'the disk is full. The version before works' },
  { end: 'a full disk unnoticed', trouble: 'process.exit()', sentence: 'the disk is full.' },
  { end: 'no memory', trouble: 'process.kill(process.pid, "SIGKILL")', sentence: 'the memory is full.' },
  { end: 'a power cut', trouble: 'process.kill(process.ppid, "SIGKILL")', sentence: '' },
  {
    end: 'a closed terminal',
    trouble: `process.kill(process.ppid, "SIGHUP"); ${WAIT}`,
    sentence: 'it was interrupted. The version before works',
  },
])('an update that ends with $end leaves the version before as it was', ({ end, trouble, sentence }) => {
  // The fake npm copies the new `vite` before the trouble begins, so an installation directly into
  // `node_modules` would already have overwritten this text.
  const before = { 'node_modules/vite/package.json': 'old', 'node_modules/.bin/node': '' };
  const folder = unpackVersion(end, { ...before, trouble });
  const { status, stderr } = startVersion(folder);
  expect(status).not.toBe(0);
  expect(stderr.split('\n')).toEqual([expect.stringContaining(sentence)]);
  expect(readFileSync(join(folder, 'node_modules/vite/package.json'), 'utf8')).toBe('old');
  rmSync(join(folder, 'trouble'));
  // What the failed update left behind must not hinder the next one.
  expect(startVersion(folder).status).toBe(0);
});

/** Files of a version of Vantiro and of its packages, as in `unpackVersion`. */
const filesOf = (name: string, version: string) => ({
  'package-lock.json': WANTED.replaceAll('2.0.0', version),
  'registry/.package-lock.json': INSTALLED.replaceAll('2.0.0', version),
  'registry/vite/package.json': name,
});
/**
 * The version is replaced in the wanted and the installed list alike, and the text in the package
 * tells which of the two is in place.
 */
const [OLD, NEW] = [filesOf('old', '1.0.0'), filesOf('new', '2.0.0')];
/**
 * Runs inside the hook, so it kills the start itself and not npm.
 */
const POWER_CUT = 'process.kill(process.pid, "SIGKILL")';

// `moment` is a condition on the arguments of a rename. `from` matches when the old packages are
// about to be moved away, and `to` when the new ones are about to take their place.
test.for([
  { end: 'a power cut before the swap', moment: 'from === "node_modules"', trouble: POWER_CUT },
  { end: 'a power cut within the swap', moment: 'to === "node_modules"', trouble: POWER_CUT },
  { end: 'a refused swap', moment: 'to === "node_modules"', trouble: 'throw Error("EPERM")' },
])('after $end of packages, either version starts without internet', ({ end, moment, trouble }) => {
  const folder = unpackVersion(end, OLD);
  expect(startVersion(folder).status).toBe(0);
  const hook = `const fs = require('node:fs');
    const { renameSync } = fs;
    fs.renameSync = (from, to) => {
      if (${moment}) ${trouble};
      renameSync(from, to);
    };`;
  // Only the listed files are overwritten; the installed old packages stay, as in a folder updated
  // by hand.
  unpack(end, { ...NEW, 'hook.cjs': hook });
  expect(startVersion(folder, '--require', './hook.cjs').status).not.toBe(0);
  // From here on npm fails as without internet, so both versions have to start from packages that
  // are already on the disk.
  unpack(end, { trouble: 'throw "EAI_AGAIN"' });
  for (const version of [OLD, NEW]) {
    const name = `${end} ${version['registry/vite/package.json']}`;
    // A start may tidy up what it finds, so each version gets its own copy of the interrupted
    // state.
    cpSync(folder, join(directory, name), { recursive: true, verbatimSymlinks: true });
    const copy = unpack(name, version);
    expect(startVersion(copy)).toEqual({ status: 0, stderr: '' });
    const installed = readFileSync(join(copy, 'node_modules/vite/package.json'), 'utf8');
    expect(installed).toBe(version['registry/vite/package.json']);
    // No second folder with packages may remain beside the one in use.
    expect(readdirSync(copy).filter(file => file.startsWith('node_modules'))).toEqual(['node_modules']);
  }
});

test('two simultaneous starts install the packages without conflict', async () => {
  // Each npm waits until both have been recorded, so the two installations surely overlap. A start
  // that waited for the other before running npm would hang here.
  const trouble = "while (readFileSync('../installs', 'utf8').length < 2);";
  const folder = unpackVersion('twice', { trouble });
  const env = { ...process.env, npm_execpath: join(folder, 'npm.cjs') };
  // Uses `spawn`, as `run` blocks until its process ends and could not have two at once.
  const start = () =>
    spawn(process.execPath, [join(ROOT, 'scripts/run.cjs'), 'nothing'], { cwd: folder, env });
  const ends = await Promise.all([start(), start()].map(child => once(child, 'close')));
  expect(ends).toEqual([
    [0, null],
    [0, null],
  ]);
  expect(readdirSync(folder).filter(file => file.startsWith('node_modules'))).toEqual(['node_modules']);
});

test('packages that another start has just installed stay, because it already runs on them', () => {
  // Imitates another start that finishes at the worst time: at the first look for a missing
  // `node_modules`, the hook puts a complete installation there and then reports it as present.
  // The list is renamed to the one by which a start recognises its own installation.
  const hook = `const fs = require('node:fs');
    const { existsSync } = fs;
    fs.existsSync = path => {
      if (path === 'node_modules' && !existsSync(path)) {
        fs.cpSync('registry', path, { recursive: true });
        fs.renameSync(path + '/.package-lock.json', path + '/.installed.json');
        fs.writeFileSync(path + '/other', '');
      }
      return existsSync(path);
    };`;
  const folder = unpackVersion('meanwhile', { 'hook.cjs': hook });
  expect(startVersion(folder, '--require', './hook.cjs')).toEqual({ status: 0, stderr: '' });
  // The extra file exists only in the other start's packages, so it is lost if they are replaced.
  expect(existsSync(join(folder, 'node_modules/other'))).toBe(true);
});

test('npm does not outlive the start that runs it', async () => {
  // After killing its parent, npm would live on for two minutes, far longer than the poll below
  // waits.
  const trouble = `writeFileSync('../pid', String(process.pid));
    process.kill(process.ppid, 'SIGKILL');
    setTimeout(() => {}, 120_000);`;
  const folder = unpackVersion('orphan', { trouble });
  startVersion(folder);
  const npm = Number(readFileSync(join(folder, 'pid'), 'utf8'));
  // The `exe` link is gone as soon as a process has ended, whereas its `/proc` folder remains
  // until the parent collects it.
  await expect.poll(() => existsSync(`/proc/${npm}/exe`)).toBe(false);
});

/** Writes files into a folder, with old modification times like those from an archive. */
function unpack(name: string, files: Record<string, string>) {
  // Files that are not listed stay as they are, so a second call with the same name updates a
  // folder.
  const folder = join(directory, name);
  for (const [file, text] of Object.entries(files)) {
    const path = join(folder, file);
    mkdirSync(dirname(path), { recursive: true });
    writeFileSync(path, text);
    utimesSync(path, 0, 0);
  }
  return folder;
}

/**
 * Blocks the test until the process ends. `status` is null if a signal ended it, and the
 * environment is inherited, with variables stubbed at that time.
 */
const run = (cwd: string, ...options: string[]) =>
  spawnSync(process.execPath, options, { cwd, encoding: 'utf8' });

test.skipIf(process.platform === 'win32')(
  'only the owner can read the database files, even if others could before',
  () => {
    const folder = unpack('readable', { 'data/lumidora.sqlite': '', 'data/lumidora.sqlite-wal': '' });
    // The last file does not exist yet, so a newly created file is covered as well as those whose
    // rights must be narrowed.
    const files = ['data', 'data/lumidora.sqlite', 'data/lumidora.sqlite-wal', 'data/lumidora.sqlite-shm'];
    chmodSync(join(folder, 'data'), 0o755);
    vi.stubEnv('DB_STORAGE', '');
    // Killed without closing the database, as SQLite otherwise deletes the -wal and -shm files.
    const open = `import(${JSON.stringify(join(ROOT, 'server/lib/database.ts'))}).then(({ db }) =>
      db.run('CREATE TABLE sales (sale_id)').then(() => process.kill(process.pid, 'SIGKILL')))`;
    run(folder, '-e', open);
    vi.unstubAllEnvs();
    const modes = files.map(file => statSync(join(folder, file)).mode & 0o777);
    expect(modes).toEqual([0o700, 0o600, 0o600, 0o600]);
  },
);

test('a server that cannot write next to its database asks whether the disk is full', async () => {
  const environment = { ...sqlite, PORT: String(await freePort()), JWT_SECRET: 'secret', RUN_MODE: 'test' };
  // The first run creates a complete database and closes it, so the second fails at writing and
  // not at a missing file.
  const first = await startServer(environment);
  first.process.kill('SIGTERM');
  await once(first.process, 'close');
  const { status, stderr } = spawnSync(
    'sh',
    ['-c', 'ulimit -f 0; exec "$@"', 'sh', process.execPath, join(ROOT, 'server/bin/www.ts')],
    {
      env: { ...process.env, ...environment },
      encoding: 'utf8',
    },
  );
  expect(status).toBe(1);
  expect(stderr.trim().split('\n')).toEqual([expect.stringMatching(/shop\.sqlite .*Is the disk full\?$/)]);
});

test('a port that is taken ends the second server with a message, before it opens the records', async () => {
  const environment = { ...sqlite, PORT: String(await freePort()) };
  const first = await startServer(environment);
  // A different file from the first server's, so its absence shows that the second server gave up
  // before opening its database.
  const DB_STORAGE = join(directory, 'second.sqlite');
  const { status, output } = await runEntry('server/bin/www.ts', { ...environment, DB_STORAGE });
  await first.kill();
  expect(status).toBe(1);
  expect(output).toContain(`Port ${environment.PORT} is already in use`);
  expect(existsSync(DB_STORAGE)).toBe(false);
});

test('requests that arrive before the database is ready get 503, and later ones are served', async () => {
  // Accepts connections but never sends the greeting that a MySQL client waits for, which holds
  // the server in its preparation.
  const silent = createServer().listen(0, '127.0.0.1');
  await once(silent, 'listening');
  // Registered before the server starts, so that its connection cannot be missed.
  const connected = once(silent, 'connection');
  const DB_PORT = String((silent.address() as AddressInfo).port);
  const environment = { DB_HOST: '127.0.0.1', DB_PORT, PORT: String(await freePort()) };
  const starting = startServer(environment);
  const [connection] = await connected;
  const ask = (path: string, accept = '*/*') =>
    fetch(`http://127.0.0.1:${environment.PORT}${path}`, { headers: { accept } });
  // Prefers HTML as a browser does and gets a page, while the other request gets JSON.
  const page = await ask('/pos-sales', 'text/html,*/*;q=0.8');
  const refusal = await ask('/health');
  // Closing only stops new connections; the open one has to be destroyed as well before the server
  // can go on.
  silent.close();
  connection.destroy();

  expect([page.status, refusal.status]).toEqual([503, 503]);
  expect(await page.text()).toContain('Vantiro se está preparando');
  expect(await refusal.json()).toMatchObject({ success: false });
  const server = await starting;
  expect((await ask('/health')).status).toBe(200);
  await server.kill();
});

test('a server ends at a signal although its database never answers, and connects to it without a DNS lookup', async () => {
  const asked = Promise.withResolvers<void>();
  // Completes the login of a MySQL client but leaves its queries without an answer, so the server
  // is still waiting for its database when the signal comes.
  const database = createMysqlServer(connection => {
    connection.on('error', () => {});
    connection.serverHandshake({
      ...{ protocolVersion: 10, serverVersion: '10.11', connectionId: 1 },
      ...{ statusFlags: 2, characterSet: 33, capabilityFlags: 0xffffff },
      authCallback(_user: object, admit: (refusal: null) => void) {
        admit(null);
        asked.resolve();
      },
    });
  });
  const port = await freePort();
  database.listen(port);
  // The replacement never calls back, so a server that looked up `localhost` would not connect and
  // the test would stop at `asked`.
  const withoutNames = "import dns from 'node:dns'; dns.lookup = () => {};";
  const server = spawn(process.execPath, [join(ROOT, 'server/bin/www.ts')], {
    env: {
      ...process.env,
      ...{ DB_DIALECT: 'mysql', DB_HOST: 'localhost', DB_PORT: String(port) },
      PORT: String(await freePort()),
      NODE_OPTIONS: `--import="data:text/javascript,${encodeURIComponent(withoutNames)}"`,
    },
  });
  // Ends the server even if the test fails before the signal.
  onTestFinished(() => void server.kill('SIGKILL'));
  const ended = once(server, 'close');
  await asked.promise;
  server.kill('SIGTERM');
  // Status 0 and no signal: the server has handled SIGTERM itself instead of being ended by it.
  expect(await ended).toEqual([0, null]);
  database.close(() => {});
});

test('a server keeps working when its log cannot be written', async () => {
  const environment = { ...sqlite, PORT: String(await freePort()), JWT_SECRET: 'secret', RUN_MODE: 'test' };
  // Each write to this device fails as on a full disk, and it receives both output streams of the
  // server.
  const log = openSync('/dev/full', 'w');
  const server = spawn(process.execPath, [join(ROOT, 'server/bin/www.ts')], {
    env: { ...process.env, ...environment },
    stdio: ['ignore', log, log],
  });
  const ended = once(server, 'close');
  const ask = () => fetch(`http://127.0.0.1:${environment.PORT}/health`).catch(() => undefined);
  // The check of the exit code ends the loop if the server dies, which would otherwise be polled
  // forever.
  while (server.exitCode === null && !(await ask())?.ok) await pause(20);
  // Each request writes a log line, which fails here.
  expect((await ask())?.status).toBe(200);
  // A second request shows that the server has survived the failed log line of the first.
  expect((await ask())?.status).toBe(200);
  server.kill();
  expect(await ended).toEqual([0, null]);
});

test('requests cannot forge log lines, and the server ends at a signal with status 0', async () => {
  const server = await startServer({ ...sqlite, PORT: String(await freePort()) });
  // The name contains a line break followed by text that looks like a log entry.
  const body = JSON.stringify({ 'name\n127.0.0.1 - - "GET /false"': 'a'.repeat(70_000) });
  // Signed in, as requests without a token may not send such a long body.
  const authorization = `Bearer ${jwt.sign({ company_id: 1 }, 'secret')}`;
  const headers = { 'content-type': 'application/json', authorization };
  await fetch(`${server.address}/api/auth/login`, { method: 'POST', headers, body });
  // The forged text may appear only indented, as the continuation of an entry. The dot matches the
  // slash, and `m` lets `^` match at each line.
  await expect.poll(server.output).toMatch(/^ +127.* "GET .false"/m);
  // Forged `X-Forwarded-For` headers do not forge a log line either.
  for (const address of ['127.0.0.1', '2026-12-25T03:00:00.000Z GET /false'])
    await fetch(`${server.address}/health`, { headers: { 'x-forwarded-for': address } });
  // Waits until both requests are in the log, since the check for the forged line would otherwise
  // pass too early.
  await expect.poll(server.output).toMatch(/"GET .health.*"GET .health/s);
  expect(server.output()).not.toMatch(/^2026-12-25T03:00/m);
  // Two requests carried the header, but the advice may appear only once.
  expect(server.output().match(/Set TRUSTED_PROXIES=127.0.0.1/g)).toHaveLength(1);
  server.process.kill('SIGTERM');
  const [status] = await once(server.process, 'close');
  expect(status).toBe(0);
});

test('without its MySQL server the web entry listens and reports the database as unavailable', async () => {
  // Nothing listens on this port, so the connection to the database is refused.
  const unusedPort = String(await freePort());
  const server = await startServer({
    DB_HOST: '127.0.0.1',
    DB_PORT: unusedPort,
    PORT: String(await freePort()),
  });
  const health = await fetch(`${server.address}/health`);
  const companies = await fetch(`${server.address}/api/auth/login-companies`);
  await server.kill();
  // The health check answers without the database, while a request that needs its data gets 503.
  expect(health.status).toBe(200);
  expect(companies.status).toBe(503);
});
