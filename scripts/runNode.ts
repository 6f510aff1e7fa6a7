import { spawnSync } from 'node:child_process';

/** Runs a program on the project's own Node.js and ends this one when it fails. */
export function runNode(file: string, ...options: string[]) {
  const { status } = spawnSync(process.execPath, [file, ...options], { stdio: 'inherit' });
  if (status !== 0) process.exit(status ?? 1);
}
