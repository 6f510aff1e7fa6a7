// Starts a script of this folder on the project's own Node.js, which may have to be installed first.
// This file alone runs on whatever Node.js the machine has: keep to words that old ones can read, too.
const OLDEST = 16;
const { node: version } = process.versions;
if (parseInt(version, 10) < OLDEST) {
  stop(`Vantiro needs Node.js ${OLDEST} or newer on this machine, which has ${version}: https://nodejs.org`);
}

const { spawn, spawnSync } = require('node:child_process');
const fs = require('node:fs');
const { constants } = require('node:os');
const { resolve } = require('node:path');

/** Packages are installed here, and replace those of the version before once they are complete. */
const STAGE = 'node_modules.new';
/** npm writes this list last. Earlier versions trust it, and install all of their packages where it is missing. */
const LIST_OF_NPM = 'node_modules/.package-lock.json';
const LIST = 'node_modules/.installed.json';

const isWindows = process.platform === 'win32';
// Windows on ARM runs programs for x64, too, and its own Node.js is not among the packages.
const machine = { os: process.platform, cpu: isWindows ? 'x64' : process.arch, libc: 'glibc' };
const packages = Object.entries(require(resolve('package-lock.json')).packages).filter(isForThisMachine);
const nodePackage = packages.find(([, { bin = {} }]) => bin.node);
if (!nodePackage) stop('Vantiro needs Windows, macOS or Linux with 64 bits');
const node = `${nodePackage[0]}/${nodePackage[1].bin.node}`;

/** Ends npm, or later the script. */
let endChild;
for (const signal of ['SIGINT', 'SIGTERM']) process.on(signal, () => endChild(signal));
// npm ends its shell, and Debian's shell does not pass the signal on.
const shell = process.ppid;
const watch = setInterval(() => {
  if (process.ppid === shell) return;
  clearInterval(watch);
  endChild('SIGTERM');
}, 200);

if (isInstalled(LIST, '.')) start();
else install().then(start, giveUp);

function start() {
  remove(STAGE);
  const [script, ...options] = process.argv.slice(2);
  // Node.js keeps there what it has compiled, and is quicker the next time.
  const env = { NODE_COMPILE_CACHE: resolve('node_modules/.cache/node'), ...process.env };
  const child = spawn(resolve(node), [`scripts/${script}.ts`, ...options], { stdio: 'inherit', env });
  child.on('exit', (code, signal) => process.exit(signal ? 128 + constants.signals[signal] : code));
  endChild = signal => {
    // A terminal sends Ctrl-C to the child as well.
    if (signal === 'SIGTERM' || !process.stdin.isTTY) child.kill(signal);
  };
}

async function install() {
  console.log('Installing what Vantiro needs…');
  remove(STAGE);
  fs.mkdirSync(STAGE);
  for (const file of ['package.json', 'package-lock.json']) fs.copyFileSync(file, `${STAGE}/${file}`);
  await npmInstall(process.execPath);
  // npm leaves out what the machine's Node.js is too old for, so the project's own has the last word.
  if (!isInstalled(LIST_OF_NPM, STAGE) && fs.existsSync(`${STAGE}/${node}`))
    await npmInstall(resolve(STAGE, node));
  // Packages for one kind of machine are optional: npm does not tell that it could not fetch them.
  if (!isInstalled(LIST_OF_NPM, STAGE)) throw new Error('ENOTFOUND');
  fs.renameSync(`${STAGE}/${LIST_OF_NPM}`, `${STAGE}/${LIST}`);

  // A power cut would otherwise leave the names of files without their contents.
  spawnSync('sync');
  if (fs.existsSync('node_modules')) move('node_modules', `${STAGE}/replaced`);
  move(`${STAGE}/node_modules`, 'node_modules');
}

function isForThisMachine([path, needs]) {
  const fits = key => !needs[key] || [].concat(needs[key]).includes(machine[key]);
  return path !== '' && Object.keys(machine).every(fits);
}

function isInstalled(list, folder) {
  try {
    const { packages: installed } = JSON.parse(fs.readFileSync(`${folder}/${list}`, 'utf8'));
    const isComplete = ([path, { version }]) =>
      installed[path].version === version && fs.existsSync(`${folder}/${path}/package.json`);
    return packages.every(isComplete);
  } catch (_error) {
    // The list is missing, broken off or without one of the packages.
    return false;
  }
}

function npmInstall(runtime) {
  const quietly = ['--no-save', '--include=dev', '--no-audit', '--no-fund', '--loglevel=error'];
  // By itself, npm asks again for what it has already fetched, and waits for a minute where there is no internet.
  const briefly = ['--prefer-offline', '--fetch-retry-mintimeout=1000', '--fetch-retry-maxtimeout=5000'];
  const command = [process.env.npm_execpath, 'install', `--cpu=${machine.cpu}`, ...quietly, ...briefly];
  const child = spawn(runtime, command, { cwd: STAGE, stdio: ['ignore', 'ignore', 'pipe'] });
  endChild = () => {
    // By itself, npm takes ten seconds to undo its work.
    child.kill('SIGKILL');
    giveUp(new Error('SIGINT'));
  };
  let output = '';
  child.stderr.on('data', text => {
    output += text;
  });
  return new Promise((done, fail) => {
    child.on('close', (code, signal) => {
      if (code !== 0) fail(new Error(signal || output));
      // On a full disk, npm may report success without its list.
      else if (!fs.existsSync(`${STAGE}/${LIST_OF_NPM}`)) fail(new Error('ENOSPC'));
      else done();
    });
  });
}

/** Says in one sentence what npm tells in twenty lines. */
function giveUp({ message }) {
  remove(STAGE);
  const reasons = [
    [/ENOSPC/, 'the disk is full'],
    // Linux ends the largest process when there is no memory left.
    [/SIGKILL/, 'the memory is full'],
    [/SIGINT/, 'it was interrupted'],
    [/EAI_AGAIN|ENOTFOUND|ECONN|TIMEDOUT|TIMEOUT|UNREACH/, 'the internet cannot be reached'],
    [/^(EACCES|EPERM|EROFS)/, `it may not write to ${resolve('.')}`],
  ];
  const [, reason] = reasons.find(([sign]) => sign.test(message)) || [];
  const comfort = fs.existsSync('node_modules/.bin/node') ? ' The version before works as it did.' : '';
  stop(reason ? `Vantiro cannot install what it needs: ${reason}.${comfort}` : message);
}

/** Windows moves no folder in which a virus scanner reads, and one reads new files for some seconds. */
function move(from, to) {
  for (let seconds = 0; ; seconds++) {
    try {
      return fs.renameSync(from, to);
    } catch (error) {
      if (!isWindows || seconds === 60) throw error;
      Atomics.wait(new Int32Array(new SharedArrayBuffer(4)), 0, 0, 1000);
    }
  }
}

function remove(path) {
  try {
    fs.rmSync(path, { recursive: true, force: true });
  } catch (_error) {
    // Windows deletes no program that runs. The next start does.
  }
}

function stop(message) {
  console.error(message);
  process.exit(1);
}
