import { renameSync, rmSync, writeFileSync } from 'node:fs';
import { resolve } from 'node:path';
import { MARK, markOfSources } from './clientSources.ts';
import { runNode } from './runNode.ts';

/** Builds the client for the web. Nobody finds half of it: a later start would take it for a whole one. */
const folder = resolve('public/client.new');
const mark = markOfSources();
runNode('node_modules/vite/bin/vite.js', 'build', '--logLevel', 'warn', '--outDir', folder);
writeFileSync(`${folder}/${MARK}`, mark);
rmSync('public/client', { recursive: true, force: true });
renameSync(folder, 'public/client');
