import { spawn } from 'node:child_process';
import { createServer } from 'vite';
import { completeEnvironmentFile, loadEnvironmentFile } from '../server/config/environmentFile.ts';
import { settings } from '../server/config/settings.ts';
import { exitOnError } from './exitOnError.ts';

exitOnError(() => completeEnvironmentFile({ RUN_MODE: 'production', DB_DIALECT: 'sqlite' }));
process.env.RUN_MODE ??= 'development';
exitOnError(loadEnvironmentFile);
const address = `http://localhost:${exitOnError(() => settings.port)}`;

const server = spawn(process.execPath, ['--watch', '--watch-preserve-output', 'server/bin/www.ts'], {
  stdio: 'inherit',
});
for (const signal of ['SIGINT', 'SIGTERM'] as const) {
  process.once(signal, () => {
    server.kill(signal);
    process.exit();
  });
}

const client = await createServer({
  server: { proxy: { '/api': address, '/health': address, '/uploads': address } },
});
await client.listen();
client.printUrls();
