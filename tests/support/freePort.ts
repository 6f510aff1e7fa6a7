import { once } from 'node:events';
import { mkdirSync } from 'node:fs';
import { createServer } from 'node:net';
import { tmpdir } from 'node:os';
import { join } from 'node:path';

/**
 * A free port below 32,000. The system uses higher ports for outgoing connections, which could take the port while a
 * server restarts. Tests of the same run never get the same port.
 */
export async function freePort(): Promise<number> {
  const port = 20_000 + Math.floor(Math.random() * 12_000);
  // The temporary folder belongs to this run. Only the first one who asks for a port creates its folder there.
  const isFirst = mkdirSync(join(tmpdir(), `port-${port}`), { recursive: true });
  if (!isFirst) return freePort();
  const server = createServer().listen(port, '127.0.0.1');
  try {
    await once(server, 'listening');
  } catch {
    return freePort();
  }
  server.close();
  return port;
}
