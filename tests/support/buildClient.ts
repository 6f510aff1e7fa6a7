import { execFileSync } from 'node:child_process';
import { mkdtempSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import makeTestFolder from './testFolder.ts';

/** Global setup of the browser projects: builds the client once per test run. */
export default function buildClient() {
  // Several projects share one build.
  if (process.env.TEST_CLIENT) return;
  makeTestFolder();
  const folder = mkdtempSync(join(tmpdir(), 'vantiro-client-'));
  process.env.TEST_CLIENT = folder;
  const options = ['build', '--logLevel', 'warn', '--outDir', folder];
  // Vitest sets NODE_ENV to "test", which gives a development build of twice the size.
  const env = { ...process.env, NODE_ENV: 'production' };
  execFileSync(process.execPath, ['node_modules/vite/bin/vite.js', ...options], { env });
}
