import { runNode } from './runNode.ts';

process.env.EVERY_WINDOW = 'true';
// Prints the result of each address as soon as it is finished.
const reporting = ['--reporter=verbose', '--hideSkippedTests', '--maxConcurrency=6'];
runNode('node_modules/vitest/vitest.mjs', 'run', '--project=browser', ...reporting, 'browser/windows');
