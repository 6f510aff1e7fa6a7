import { accessSync, constants, globSync, statSync } from 'node:fs';
import { resolve } from 'node:path';
import { completeEnvironmentFile } from '../server/config/environmentFile.ts';
import { orStop } from './orStop.ts';

orStop(() => completeEnvironmentFile({ RUN_MODE: 'production', DB_DIALECT: 'sqlite' }));
if (isClientStale()) {
  orStop(() => requireWritable('public'));
  await import('./buildClient.ts');
}
await import('../server/bin/www.ts');

function isClientStale() {
  const built = statSync('public/client/index.html', { throwIfNoEntry: false });
  const sources = globSync(['client/**', 'public/*', 'vite.config.ts', 'package-lock.json'], {
    exclude: ['public/client'],
  });
  return !built || sources.some(file => statSync(file).mtimeMs > built.mtimeMs);
}

function requireWritable(folder: string) {
  try {
    accessSync(folder, constants.W_OK);
  } catch {
    throw new Error(`Vantiro has to build its client and may not write to ${resolve(folder)}`);
  }
}
