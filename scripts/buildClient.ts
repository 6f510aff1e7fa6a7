import { spawnSync } from 'node:child_process';
import { renameSync, rmSync, writeFileSync } from 'node:fs';
import { resolve } from 'node:path';
import { MARK, markOfSources } from './clientSources.ts';

/** Builds the client for the web. Nobody finds half of it: a later start would take it for a whole one. */
const folder = resolve('public/client.new');
const mark = markOfSources();
const build = ['node_modules/vite/bin/vite.js', 'build', '--logLevel', 'warn', '--outDir', folder];
const { status, signal, stderr } = spawnSync(process.execPath, build, {
  stdio: ['ignore', 'inherit', 'pipe'],
  encoding: 'utf8',
  // Huge pages would have the bundler take half as much memory again.
  env: { ...process.env, MIMALLOC_ALLOW_THP: '0' },
});
if (status !== 0) {
  const isDiskFull = /ENOSPC|No space left/.test(stderr);
  // Linux ends the largest process when there is no memory left.
  const reason = isDiskFull ? 'the disk is full' : signal === 'SIGKILL' && 'the memory is full';
  console.error(reason ? `Vantiro cannot build its client: ${reason}.` : stderr);
  process.exit(1);
}
writeFileSync(`${folder}/${MARK}`, mark);
rmSync('public/client', { recursive: true, force: true });
renameSync(folder, 'public/client');
