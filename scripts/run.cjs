// Launcher: runs a script of this folder with the project's own Node.js, and installs the packages first if necessary.
// Only this file runs on the machine's Node.js. Avoid newer syntax, so that older versions can show the message below.
const MIN_NODE_VERSION = 16;
const { node: version } = process.versions;
if (parseInt(version, 10) < MIN_NODE_VERSION) {
  const needed = `Vantiro needs Node.js ${MIN_NODE_VERSION} or newer`;
  exitWithError(`${needed} on this machine, which has ${version}: https://nodejs.org`);
}

const { spawn, spawnSync } = require('node:child_process');
const fs = require('node:fs');
const { constants } = require('node:os');
const { resolve } = require('node:path');

/**
 * Staging folders: every start installs packages in one of its own, and moves them to `node_modules` once they are
 * complete. It moves the old packages into a second one. An interrupted start leaves its folders behind. The next one
 * takes complete packages of this version from there. It deletes the folders, but complete packages, also those of
 * another version, only once `node_modules` is complete.
 */
const STAGING_PREFIX = 'node_modules.new';
/**
 * npm writes this lockfile last. It is renamed once the packages are complete and on the disk, so that earlier versions
 * of Vantiro reinstall theirs.
 */
const NPM_LOCKFILE = 'node_modules/.package-lock.json';
const INSTALLED_LOCKFILE = 'node_modules/.installed.json';

/** Runs npm, and ends it when this process ends, even by a crash. The next start deletes the folder in which it works. */
const NPM_RUNNER = `
  process.on('disconnect', () => process.kill(process.pid, 'SIGKILL'));
  process.channel.unref();
  require(process.argv[1]);`;

const isWindows = process.platform === 'win32';
// There is no Node.js package for Windows on ARM, which also runs x64 programs.
const machine = { os: process.platform, cpu: isWindows ? 'x64' : process.arch, libc: 'glibc' };
const packages = Object.entries(require(resolve('package-lock.json')).packages).filter(isForThisMachine);
const nodePackage = packages.find(([, { bin = {} }]) => bin.node);
if (!nodePackage) exitWithError('Vantiro needs Windows, macOS or Linux with 64 bits');
const node = `${nodePackage[0]}/${nodePackage[1].bin.node}`;

/** Stops the running child process: npm, or later the script. */
let stopChild;
for (const signal of ['SIGINT', 'SIGTERM', 'SIGHUP']) process.on(signal, () => stopChild(signal));
// npm only signals its shell, and Debian's shell does not forward the signal: stop once the shell has ended.
const parentPid = process.ppid;
const parentCheck = setInterval(() => {
  if (process.ppid === parentPid) return;
  clearInterval(parentCheck);
  stopChild('SIGTERM');
}, 200);

if (isInstalled(INSTALLED_LOCKFILE, '.')) start();
else update().then(start, exitWithInstallError);

function start() {
  removeStagingFolders();
  const [script, ...options] = process.argv.slice(2);
  // Node.js stores compiled code there, which makes the next start faster.
  const env = { NODE_COMPILE_CACHE: resolve('node_modules/.cache/node'), ...process.env };
  const child = spawn(resolve(node), [`scripts/${script}.ts`, ...options], { stdio: 'inherit', env });
  child.on('exit', (code, signal) => process.exit(signal ? 128 + constants.signals[signal] : code));
  stopChild = signal => {
    // A terminal sends the others to the child as well.
    if (signal === 'SIGTERM' || !process.stdin.isTTY) child.kill(signal);
  };
}

/** Installs the packages, unless an interrupted start has left them complete in a staging folder. */
async function update() {
  const complete = stagingFolders().find(({ folder }) => isInstalled(INSTALLED_LOCKFILE, folder));
  replacePackages(complete ? complete.folder : await install());
}

/** Returns the staging folder with the installed packages. */
async function install() {
  console.log('Installing what Vantiro needs…');
  removeStagingFolders();
  const folder = createStagingFolder();
  for (const file of ['package.json', 'package-lock.json']) fs.copyFileSync(file, `${folder}/${file}`);
  await npmInstall(process.execPath, folder);
  // npm skips optional packages that need a newer Node.js than the machine's, so it runs again on the project's own.
  if (!isInstalled(NPM_LOCKFILE, folder) && fs.existsSync(`${folder}/${node}`))
    await npmInstall(resolve(folder, node), folder);
  // Packages for one platform are optional dependencies: npm reports no error if their download fails.
  if (!isInstalled(NPM_LOCKFILE, folder)) throw new Error('ENOTFOUND');
  // Flushes the files to disk: a power failure would otherwise leave file names without contents.
  spawnSync('sync');
  fs.renameSync(`${folder}/${NPM_LOCKFILE}`, `${folder}/${INSTALLED_LOCKFILE}`);
  return folder;
}

/**
 * Moves the packages of a staging folder to `node_modules`. Retries, because another start may do the same, and because
 * Windows moves no folder while a virus scanner reads its new files, for some seconds.
 */
function replacePackages(folder) {
  const oldFolder = createStagingFolder();
  for (let seconds = 0; ; seconds++) {
    // Read first: packages that appear after this belong to another start, which may already run on them.
    const hasOldPackages = fs.existsSync('node_modules');
    if (isInstalled(INSTALLED_LOCKFILE, '.')) return;
    try {
      if (hasOldPackages) fs.renameSync('node_modules', `${oldFolder}/node_modules`);
      fs.renameSync(`${folder}/node_modules`, 'node_modules');
    } catch (error) {
      if (seconds === (isWindows ? 60 : 1)) throw error;
      Atomics.wait(new Int32Array(new SharedArrayBuffer(4)), 0, 0, 1000);
    }
  }
}

function isForThisMachine([path, manifest]) {
  const isSupported = key => !manifest[key] || [].concat(manifest[key]).includes(machine[key]);
  return path !== '' && Object.keys(machine).every(isSupported);
}

function isInstalled(lockfile, folder) {
  try {
    const { packages: installed } = JSON.parse(fs.readFileSync(`${folder}/${lockfile}`, 'utf8'));
    const isComplete = ([path, { version }]) =>
      installed[path].version === version && fs.existsSync(`${folder}/${path}/package.json`);
    return packages.every(isComplete);
  } catch (_error) {
    // The lockfile is missing, truncated or lacks one of the packages.
    return false;
  }
}

function npmInstall(runtime, folder) {
  const quietOptions = ['--no-save', '--include=dev', '--no-audit', '--no-fund', '--loglevel=error'];
  // By default, npm revalidates cached packages, and waits for a minute without an internet connection.
  const networkOptions = [
    '--prefer-offline',
    '--fetch-retry-mintimeout=1000',
    '--fetch-retry-maxtimeout=5000',
  ];
  const command = [
    '-e',
    NPM_RUNNER,
    process.env.npm_execpath,
    'install',
    `--cpu=${machine.cpu}`,
    ...quietOptions,
    ...networkOptions,
  ];
  const child = spawn(runtime, command, { cwd: folder, stdio: ['ignore', 'ignore', 'pipe', 'ipc'] });
  stopChild = () => {
    // After a softer signal, npm takes ten seconds to roll back.
    child.kill('SIGKILL');
    exitWithInstallError(new Error('SIGINT'));
  };
  let output = '';
  child.stderr.on('data', text => {
    output += text;
  });
  return new Promise((done, fail) => {
    child.on('close', (code, signal) => {
      if (code !== 0) fail(new Error(signal || output));
      // On a full disk, npm may report success without writing its lockfile.
      else if (!fs.existsSync(`${folder}/${NPM_LOCKFILE}`)) fail(new Error('ENOSPC'));
      else done();
    });
  });
}

/** Exits with one sentence instead of the long error output of npm. */
function exitWithInstallError({ message }) {
  removeStagingFolders();
  const reasons = [
    [/ENOSPC/, 'the disk is full'],
    // Linux kills the largest process when the memory is full.
    [/SIGKILL/, 'the memory is full'],
    [/SIGINT/, 'it was interrupted'],
    [/EAI_AGAIN|ENOTFOUND|ECONN|TIMEDOUT|TIMEOUT|UNREACH/, 'the internet cannot be reached'],
    [/^(EACCES|EPERM|EROFS)/, `it may not write to ${resolve('.')}`],
  ];
  const [, reason] = reasons.find(([pattern]) => pattern.test(message)) || [];
  const hint = fs.existsSync('node_modules/.bin/node') ? ' The version before works as it did.' : '';
  exitWithError(reason ? `Vantiro cannot install what it needs: ${reason}.${hint}` : message);
}

/** The name tells other starts which process uses the folder. */
function createStagingFolder() {
  return fs.mkdtempSync(`${STAGING_PREFIX}-${process.pid}-`);
}

function stagingFolders() {
  const names = fs.readdirSync('.').filter(name => name.startsWith(STAGING_PREFIX));
  return names.map(folder => ({
    folder,
    lockfile: `${folder}/${INSTALLED_LOCKFILE}`,
    isUsedByOther: isOtherRunning(Number(folder.split('-')[1])),
  }));
}

function removeStagingFolders() {
  const isComplete = isInstalled(INSTALLED_LOCKFILE, '.');
  for (const { folder, lockfile, isUsedByOther } of stagingFolders()) {
    if (isUsedByOther || (!isComplete && fs.existsSync(lockfile))) continue;
    // Deleted first: after an interruption, the other files must not look complete.
    removeFolder(lockfile);
    removeFolder(folder);
  }
}

function isOtherRunning(pid) {
  try {
    return pid !== process.pid && process.kill(pid, 0);
  } catch (_error) {
    // There is no such process, or no process id in the name.
    return false;
  }
}

function removeFolder(path) {
  try {
    fs.rmSync(path, { recursive: true, force: true });
  } catch (_error) {
    // Windows cannot delete a running program. The next start deletes it.
  }
}

function exitWithError(message) {
  console.error(message);
  process.exit(1);
}
