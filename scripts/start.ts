import { accessSync, constants, existsSync, readFileSync } from 'node:fs';
import { resolve } from 'node:path';
import { completeEnvironmentFile } from '../server/config/environmentFile.ts';
import { MARK, markOfSources } from './clientSources.ts';
import { orStop } from './orStop.ts';

orStop(() => completeEnvironmentFile({ RUN_MODE: 'production', DB_DIALECT: 'sqlite' }));
if (isClientStale()) {
  orStop(() => requireWritable('public'));
  await import('./buildClient.ts');
}
await import('../server/bin/www.ts');

function isClientStale() {
  const mark = `public/client/${MARK}`;
  return !existsSync(mark) || readFileSync(mark, 'utf8') !== markOfSources();
}

function requireWritable(folder: string) {
  try {
    accessSync(folder, constants.W_OK);
  } catch {
    throw new Error(`Vantiro has to build its client and may not write to ${resolve(folder)}`);
  }
}
