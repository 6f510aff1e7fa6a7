import { spawnSync } from 'node:child_process';

/** Runs a script with the project's own Node.js version, and exits if it fails. */
export function runNode(file: string, ...options: string[]) {
  const { status } = spawnSync(process.execPath, [file, ...options], { stdio: 'inherit' });
  if (status !== 0) process.exit(status ?? 1);
}
