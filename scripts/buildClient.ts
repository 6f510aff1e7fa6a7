import { spawnSync } from 'node:child_process';
import { renameSync, rmSync, writeFileSync } from 'node:fs';
import { resolve } from 'node:path';
import { MARK, markOfSources } from './clientSources.ts';

/** Builds the client for the web. Nobody finds half of it: a later start would take it for a whole one. */
const folder = resolve('public/client.new');
const mark = markOfSources();
const build = ['node_modules/vite/bin/vite.js', 'build', '--logLevel', 'warn', '--outDir', folder];
const { status, stderr } = spawnSync(process.execPath, build, {
  stdio: ['ignore', 'inherit', 'pipe'],
  encoding: 'utf8',
});
if (status !== 0) {
  const isFull = /ENOSPC|No space left/.test(stderr);
  console.error(
    isFull ? 'Vantiro cannot build its client: the disk is full. The version before still works.' : stderr,
  );
  process.exit(1);
}
writeFileSync(`${folder}/${MARK}`, mark);
rmSync('public/client', { recursive: true, force: true });
renameSync(folder, 'public/client');
