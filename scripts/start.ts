import { globSync, statSync } from 'node:fs';
import { completeEnvironmentFile } from '../server/config/environmentFile.ts';
import { runNode } from './runNode.ts';

completeEnvironmentFile({ RUN_MODE: 'production', DB_DIALECT: 'sqlite' });
if (isClientStale()) runNode('node_modules/vite/bin/vite.js', 'build', '--logLevel', 'warn');
await import('../server/bin/www.ts');

function isClientStale() {
  const built = statSync('public/client/index.html', { throwIfNoEntry: false });
  const sources = globSync(['client/**', 'public/*', 'vite.config.ts', 'package-lock.json'], {
    exclude: ['public/client'],
  });
  return !built || sources.some(file => statSync(file).mtimeMs > built.mtimeMs);
}
