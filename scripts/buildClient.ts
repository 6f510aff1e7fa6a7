import { spawnSync } from 'node:child_process';
import { renameSync, rmSync, writeFileSync } from 'node:fs';
import { resolve } from 'node:path';
import { hashClientSources, SOURCES_HASH_FILE } from './clientSources.ts';

/**
 * Builds the web client in a temporary folder, which replaces the previous build once complete: the next start would
 * take a partial build for a complete one.
 */
const folder = resolve('public/client.new');
const mark = hashClientSources();
const build = ['node_modules/vite/bin/vite.js', 'build', '--logLevel', 'warn', '--outDir', folder];
const { status, signal, stderr } = spawnSync(process.execPath, build, {
  stdio: ['ignore', 'inherit', 'pipe'],
  encoding: 'utf8',
  // With huge pages, the bundler would use 50 % more memory.
  env: { ...process.env, MIMALLOC_ALLOW_THP: '0' },
});
if (status !== 0) {
  const reason =
    (/ENOSPC|No space left/.test(stderr) && 'the disk is full') ||
    (/another Vite build/.test(stderr) && 'another start is building it') ||
    // Linux kills the largest process when the memory is full.
    (signal === 'SIGKILL' && 'the memory is full');
  console.error(reason ? `Vantiro cannot build its client: ${reason}.` : stderr);
  process.exit(1);
}
writeFileSync(`${folder}/${SOURCES_HASH_FILE}`, mark);
rmSync('public/client', { recursive: true, force: true });
renameSync(folder, 'public/client');
