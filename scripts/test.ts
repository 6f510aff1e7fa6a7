import { spawnSync } from 'node:child_process';
import { existsSync } from 'node:fs';
import { parseCLI, startVitest } from 'vitest/node';
import { missingPrograms, usefulPackages } from '../tests/support/programs.ts';
import { runNode } from './runNode.ts';

runNode('node_modules/@biomejs/biome/bin/biome', 'ci');
runNode('node_modules/typescript/bin/tsc');

if (existsSync('/etc/debian_version') && process.getuid?.() === 0) installMissingPackages();
const skipped = missingPrograms();
for (const { project, debianPackage } of skipped) {
  console.warn(`Skipped: the tests of "${project}", which need ${debianPackage}`);
}
if (skipped.length > 0 && process.env.CI) process.exit(1);

const { filter, options } = parseCLI(['vitest', 'run', ...process.argv.slice(2)]);
const vitest = await startVitest('test', filter, options);
await vitest.exit();

function installMissingPackages() {
  const names = usefulPackages();
  if (names.length === 0) return;
  console.log(`Installing ${names.join(' and ')}…`);
  const env = { ...process.env, DEBIAN_FRONTEND: 'noninteractive' };
  for (const action of [['update'], ['install', '--yes', '--no-install-recommends', ...names]]) {
    const { status, stderr } = spawnSync('apt-get', ['-qq', ...action], { env, encoding: 'utf8' });
    if (status !== 0) console.error(stderr);
  }
}
