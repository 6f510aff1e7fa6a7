import { hash } from 'node:crypto';
import { join } from 'node:path';
import { createServer } from 'vite';
import { onTestFinished } from 'vitest';
import { ROOT } from './root.ts';
import { address } from './server.ts';

/** Key with which an administrator connects a device to a remote server. The client contains only its hash. */
export const PAIRING_KEY = 'clave-de-prueba';

/**
 * Serves the client in its build for phones until the test has finished, and returns its address. The server of the
 * test process acts as the phone's own server.
 */
export async function servePhoneClient(): Promise<string> {
  const server = await createServer({
    configFile: join(ROOT, 'vite.config.ts'),
    mode: 'phone',
    logLevel: 'error',
    define: {
      'import.meta.env.SERVER_ADDRESS': JSON.stringify(address),
      'import.meta.env.PAIRING_KEY_SHA256': JSON.stringify(hash('sha256', PAIRING_KEY)),
    },
    server: { port: 0, hmr: false, watch: null },
  });
  await server.listen();
  onTestFinished(() => server.close());
  return server.resolvedUrls?.local[0] ?? '';
}
