import { accessSync, constants, existsSync, readFileSync } from 'node:fs';
import { resolve } from 'node:path';
import { completeEnvironmentFile } from '../server/config/environmentFile.ts';
import { hashClientSources, SOURCES_HASH_FILE } from './clientSources.ts';
import { exitOnError } from './exitOnError.ts';

exitOnError(() => completeEnvironmentFile({ RUN_MODE: 'production', DB_DIALECT: 'sqlite' }));
if (isClientStale()) {
  exitOnError(() => requireWritable('public'));
  await import('./buildClient.ts');
}
await import('../server/bin/www.ts');

function isClientStale() {
  const mark = `public/client/${SOURCES_HASH_FILE}`;
  return !existsSync(mark) || readFileSync(mark, 'utf8') !== hashClientSources();
}

function requireWritable(folder: string) {
  try {
    accessSync(folder, constants.W_OK);
  } catch {
    throw new Error(`Vantiro has to build its client and may not write to ${resolve(folder)}`);
  }
}
