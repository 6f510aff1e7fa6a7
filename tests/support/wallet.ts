/*
 * Runs an HTTP server on a free local port that records a request with its body before it answers,
 * so that a test can read in `asked` what was sent.
 */
import { once } from 'node:events';
import { createServer, type IncomingHttpHeaders, type ServerResponse } from 'node:http';
import type { AddressInfo } from 'node:net';
import { text } from 'node:stream/consumers';

type Answer = (response: ServerResponse) => unknown;

const json =
  (body: object): Answer =>
  response =>
    response.end(JSON.stringify(body));

/** Mock server of the wallet: records requests in `asked`. Tests set the responses `token` and `status`. */
export async function aWallet() {
  const wallet = {
    asked: [] as { url: string; headers: IncomingHttpHeaders; body: string }[],
    token: json({ access_token: 'token-1' }),
    status: json({}),
    json,
  };
  const server = createServer(async (request, response) => {
    const { url = '', headers } = request;
    wallet.asked.push({ url, headers, body: await text(request) });
    return url === '/token' ? wallet.token(response) : wallet.status(response);
  }).listen(0, '127.0.0.1');
  // The port is known only once the server listens, and `address()` below needs it.
  await once(server, 'listening');
  const close = () => {
    // Connections that clients keep open would otherwise delay the end of the server.
    server.closeAllConnections();
    server.close();
  };
  // Extends `wallet` itself rather than a copy, so an answer that a test replaces is the one the
  // handler calls.
  return Object.assign(wallet, { url: `http://127.0.0.1:${(server.address() as AddressInfo).port}`, close });
}
