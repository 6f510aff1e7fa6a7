import { execFileSync } from 'node:child_process';

/** Builds the client once for all tests that open it. */
export default function buildClient() {
  // Vitest's own value makes a client for developers, twice as large, and `npm start` would go on serving it.
  const env = { ...process.env, NODE_ENV: 'production' };
  execFileSync(process.execPath, ['scripts/buildClient.ts'], { env });
}
