import { runNode } from './runNode.ts';

process.env.EVERY_WINDOW = 'true';
runNode('node_modules/vitest/vitest.mjs', 'run', '--project', 'browser', 'browser/windows');
