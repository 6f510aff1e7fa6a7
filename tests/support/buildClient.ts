import { execFileSync } from 'node:child_process';

/** Builds the client once for all tests that open it. */
export default function buildClient() {
  execFileSync(process.execPath, ['node_modules/vite/bin/vite.js', 'build', '--logLevel', 'warn']);
}
