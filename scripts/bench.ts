import { globSync } from 'node:fs';
import { runNode } from './runNode.ts';

for (const benchmark of globSync('bench/*.ts').sort()) runNode(benchmark);
