import { runNode } from './runNode.ts';

process.env.EVERY_WINDOW = 'true';
// Each address tells what it has found as soon as it is through.
const reporting = ['--reporter=verbose', '--hideSkippedTests', '--maxConcurrency=6'];
runNode('node_modules/vitest/vitest.mjs', 'run', '--project=browser', ...reporting, 'browser/windows');
