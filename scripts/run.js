// Starts a script of this folder on the project's own Node.js, which may have to be installed first.
// This file alone runs on whatever Node.js the machine has.
import { spawn, spawnSync } from 'node:child_process';
import { statSync } from 'node:fs';
import { constants } from 'node:os';
import { resolve } from 'node:path';

const [script, ...options] = process.argv.slice(2);

const node = resolve('node_modules/node/bin', process.platform === 'win32' ? 'node.exe' : 'node');
const wanted = statSync('package-lock.json').mtimeMs;
const installed = statSync('node_modules/.package-lock.json', { throwIfNoEntry: false })?.mtimeMs;
if (!installed || installed < wanted) {
  console.log('Installing what Vantiro needs…');
  if (!installed) npm(process.execPath, 'ci');
  // npm leaves out what the machine's Node.js is too old for, so the project's own has the last word.
  npm(node, 'install', '--no-save');
}

const child = spawn(node, [`scripts/${script}.ts`, ...options], { stdio: 'inherit' });
child.on('exit', (code, signal) => process.exit(code ?? 128 + constants.signals[signal]));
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

function npm(runtime, ...command) {
  const quietly = ['--include=dev', '--no-audit', '--no-fund', '--loglevel=error'];
  const { status } = spawnSync(runtime, [process.env.npm_execpath, ...command, ...quietly], {
    stdio: ['ignore', 'ignore', 'inherit'],
  });
  if (status !== 0) process.exit(status ?? 1);
}
