import { renameSync, rmSync } from 'node:fs';
import { resolve } from 'node:path';
import { runNode } from './runNode.ts';

/** Builds the client for the web. Nobody finds half of it: a later start would take it for a whole one. */
const folder = resolve('public/client.new');
runNode('node_modules/vite/bin/vite.js', 'build', '--logLevel', 'warn', '--outDir', folder);
rmSync('public/client', { recursive: true, force: true });
renameSync(folder, 'public/client');
