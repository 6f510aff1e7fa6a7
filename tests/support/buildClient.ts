import { execFileSync } from 'node:child_process';
import { mkdtempSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import makeTestFolder from './testFolder.ts';

/** Builds the client once for all tests that open it. */
export default function buildClient() {
  // Several projects share it.
  if (process.env.TEST_CLIENT) return;
  makeTestFolder();
  const folder = mkdtempSync(join(tmpdir(), 'vantiro-client-'));
  process.env.TEST_CLIENT = folder;
  const options = ['build', '--logLevel', 'warn', '--outDir', folder];
  // Vitest's own value makes a client for developers, twice as large.
  const env = { ...process.env, NODE_ENV: 'production' };
  execFileSync(process.execPath, ['node_modules/vite/bin/vite.js', ...options], { env });
}
