// Starts a script of this folder on the project's own Node.js, which may have to be installed first.
// This file alone runs on whatever Node.js the machine has: keep to words that old ones can read, too.
const OLDEST = 16;
const { node: machine } = process.versions;
if (parseInt(machine, 10) < OLDEST) {
  stop(`Vantiro needs Node.js ${OLDEST} or newer on this machine, which has ${machine}: https://nodejs.org`);
}

const { spawn, spawnSync } = require('node:child_process');
const { accessSync, existsSync, constants: access, readFileSync, rmSync, statfsSync } = require('node:fs');
const { constants } = require('node:os');
const { resolve } = require('node:path');

/** In bytes, with all that belongs to them. */
const SIZE_OF_PACKAGES = 600 * 1000 * 1000;

const [script, ...options] = process.argv.slice(2);

const node = resolve('node_modules/node/bin', process.platform === 'win32' ? 'node.exe' : 'node');
const record = 'node_modules/.package-lock.json';
const isNew = !existsSync(record);
let hasOldPackages = !isNew;
const [wanted, present] = ['package-lock.json', record].map(packagesIn);
if (isNew || isStale()) {
  requireWritable(existsSync('node_modules') ? 'node_modules' : '.');
  console.log('Installing what Vantiro needs…');
  // Windows replaces no program that runs, so the machine's Node.js brings another one.
  if (isNew || isOther('node_modules/node')) {
    npm(process.execPath, isNew ? 'ci' : 'install', '--no-save');
    // Nobody takes it for complete before the next step.
    rmSync(record, { force: true });
    hasOldPackages = false;
  }
  // npm leaves out what the machine's Node.js is too old for, so the project's own has the last word.
  npm(node, 'install', '--no-save');
}

// Node.js keeps there what it has compiled, and is quicker the next time.
const env = { NODE_COMPILE_CACHE: resolve('node_modules/.cache/node'), ...process.env };
const child = spawn(node, [`scripts/${script}.ts`, ...options], { stdio: 'inherit', env });
child.on('exit', (code, signal) => process.exit(signal ? 128 + constants.signals[signal] : code));
process.on('SIGTERM', () => child.kill('SIGTERM'));
process.on('SIGINT', () => {
  // A terminal sends Ctrl-C to the child as well.
  if (!process.stdin.isTTY) child.kill('SIGINT');
});
// npm ends its shell, and Debian's shell does not pass the signal on.
const shell = process.ppid;
const watch = setInterval(() => {
  if (process.ppid === shell) return;
  clearInterval(watch);
  child.kill('SIGTERM');
}, 200);

/** Whether other packages are there than those that belong to this version. Some are made for other machines. */
function isStale() {
  return Object.keys(wanted).some(name =>
    name in present ? isOther(name) : name !== '' && !wanted[name].optional,
  );
}

function isOther(name) {
  return name in wanted && name in present && present[name].integrity !== wanted[name].integrity;
}

function packagesIn(file) {
  try {
    return JSON.parse(readFileSync(file, 'utf8')).packages;
  } catch (_error) {
    // A power cut leaves half of it.
    return {};
  }
}

function npm(runtime, ...command) {
  const quietly = ['--include=dev', '--no-audit', '--no-fund', '--loglevel=error'];
  // By itself, npm waits for a minute before it says that there is no internet.
  const briefly = ['--fetch-retry-mintimeout=1000', '--fetch-retry-maxtimeout=5000'];
  const { status, stderr } = spawnSync(
    runtime,
    [process.env.npm_execpath, ...command, ...quietly, ...briefly],
    { stdio: ['ignore', 'ignore', 'pipe'], encoding: 'utf8' },
  );
  if (status !== 0) stop(explained(stderr));
}

/** What npm tells in twenty lines. It has put back what was there before. */
function explained(output) {
  const isOffline = /EAI_AGAIN|ENOTFOUND|ECONN|TIMEDOUT|TIMEOUT|UNREACH/.test(output);
  if (!isOffline && !isDiskFull(output)) return output;
  const reason = isOffline ? 'the internet cannot be reached' : 'the disk is full';
  const comfort = hasOldPackages ? ' The version before still works.' : '';
  return `Vantiro cannot install what it needs: ${reason}.${comfort}`;
}

/** One package fetches another one, and keeps the reason to itself when that fails. */
function isDiskFull(output) {
  if (/ENOSPC/.test(output)) return true;
  // Older ones cannot tell it.
  const { bavail, bsize } = statfsSync ? statfsSync('.') : { bavail: 1, bsize: SIZE_OF_PACKAGES };
  return bavail * bsize < SIZE_OF_PACKAGES;
}

function requireWritable(folder) {
  try {
    accessSync(folder, access.W_OK);
  } catch (_error) {
    stop(`Vantiro has to install its packages and may not write to ${resolve(folder)}`);
  }
}

function stop(message) {
  console.error(message);
  process.exit(1);
}
