// Starts a script of this folder on the project's own Node.js, which may have to be installed first.
// This file alone runs on whatever Node.js the machine has: keep to words that old ones can read, too.
const OLDEST = 16;
const { node: machine } = process.versions;
if (parseInt(machine, 10) < OLDEST) {
  stop(`Vantiro needs Node.js ${OLDEST} or newer on this machine, which has ${machine}: https://nodejs.org`);
}

const { spawn, spawnSync } = require('node:child_process');
const { accessSync, existsSync, constants: access, readFileSync, rmSync } = require('node:fs');
const { constants } = require('node:os');
const { resolve } = require('node:path');

const [script, ...options] = process.argv.slice(2);

const node = resolve('node_modules/node/bin', process.platform === 'win32' ? 'node.exe' : 'node');
const record = 'node_modules/.package-lock.json';
const isNew = !existsSync(record);
if (isNew || isStale()) {
  requireWritable(existsSync('node_modules') ? 'node_modules' : '.');
  console.log('Installing what Vantiro needs…');
  if (isNew) {
    npm(process.execPath, 'ci');
    // Nobody takes it for complete before the next step.
    rmSync(record, { force: true });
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
  const [wanted, present] = ['package-lock.json', record].map(packagesIn);
  return Object.keys(wanted).some(name => {
    if (name in present) return present[name].integrity !== wanted[name].integrity;
    return name !== '' && !wanted[name].optional;
  });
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
  const { status } = spawnSync(runtime, [process.env.npm_execpath, ...command, ...quietly], {
    stdio: ['ignore', 'ignore', 'inherit'],
  });
  if (status !== 0) process.exit(status || 1);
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
