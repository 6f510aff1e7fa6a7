import { once } from 'node:events';
import { createServer } from 'node:net';

/**
 * A free port below 32,000. The system uses higher ports for outgoing connections, which could take the port while a
 * server restarts.
 */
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
