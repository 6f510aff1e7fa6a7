import { once } from 'node:events';
import { createServer } from 'node:net';

/** A port that nobody listens on. The system gives the higher ones to connections, also while a server restarts. */
export async function freePort(): Promise<number> {
  const port = 20_000 + Math.floor(Math.random() * 12_000);
  const server = createServer().listen(port, '127.0.0.1');
  try {
    await once(server, 'listening');
  } catch {
    return freePort();
  }
  server.close();
  return port;
}
