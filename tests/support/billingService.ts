import { once } from 'node:events';
import { createServer, type ServerResponse } from 'node:http';
import type { AddressInfo } from 'node:net';
import { text } from 'node:stream/consumers';

// biome-ignore lint/suspicious/noExplicitAny: a test knows what the service is asked
type Json = any;

/** A request that the service has received. */
export interface Asked {
  /** Method and path, as in "POST /api/admin/companies". */
  call: string;
  key: string | undefined;
  /** Idempotency key, by which the service recognizes a document that is sent again. */
  documentKey: unknown;
  body: Json;
}

type Answering = (response: ServerResponse) => unknown;

/** For `answers` and `replyAfterProcessing`: responds with this status and body. */
export const says =
  (status: number, body: unknown = ''): Answering =>
  response =>
    response.writeHead(status).end(typeof body === 'string' ? body : JSON.stringify(body));
/** For the same members: closes the connection without a response. */
export const hangsUp: Answering = response => response.destroy();

const read = (body: string) => (body.startsWith('{') ? JSON.parse(body) : body);

/**
 * Mock server of the billing service: records requests in `asked` and accepts every document. Call `connect` before
 * each test and `close` after the last one.
 */
export async function aBillingService() {
  /** Accepted documents by their idempotency keys. */
  const documents = new Map<unknown, object>();
  const service = {
    asked: [] as Asked[],
    /** Responds in place of the service, which does not process the request then; unless the result is falsy. */
    answers: undefined as ((asked: Asked, response: ServerResponse) => unknown) | undefined,
    /** Responds after the service has processed the request, to simulate lost or broken responses. */
    replyAfterProcessing: undefined as Answering | undefined,
    /** Received requests whose path ends like this. */
    askedFor: (end: string) => service.asked.filter(({ call }) => call.endsWith(end)),
    /** Sets the responses to new invoices and to requests for the state of a document. */
    answering({ invoice, state }: { invoice?: Answering | undefined; state?: Answering | undefined }) {
      service.answers = ({ call }, response) =>
        call.endsWith('/invoices') ? invoice?.(response) : call.includes('/documents/') && state?.(response);
    },
  };

  function replyTo({ call, documentKey }: Asked): object | undefined {
    if (call === 'POST /api/admin/companies') return { data: { company: { id: 71 } } };
    if (call.endsWith('/api-credentials')) {
      return { data: { api_key: 'company-key', credential: { key_prefix: 'comp' } } };
    }
    if (call === 'GET /api/auth/me') return { data: { account: 'Tienda', api_key: 'company-key' } };
    if (/^POST .*(invoices|notes)$/.test(call)) {
      const data = { status: 'ACCEPTED', uuid: `CUFE-${documents.size + 1}`, dian_track_id: 'zip-1' };
      documents.set(documentKey, { success: true, data });
      return { success: true, data };
    }
    if (call.includes('/documents/')) return documents.get(call.split('/').at(-1));
    if (call.includes('/zipkeys/')) return { data: { is_valid: true, status_description: 'Procesado' } };
    return { success: true };
  }

  const server = createServer(async (request, response) => {
    const key = request.headers['x-admin-key'] ?? request.headers['x-api-key'];
    const asked = {
      call: `${request.method} ${request.url}`,
      key: key as string | undefined,
      documentKey: request.headers['idempotency-key'],
      body: read(await text(request)),
    };
    service.asked.push(asked);
    if (service.answers?.(asked, response)) return;
    const reply = replyTo(asked);
    if (service.replyAfterProcessing) return service.replyAfterProcessing(response);
    response.writeHead(reply ? 200 : 404).end(JSON.stringify(reply ?? { message: 'Not found' }));
  }).listen(0, '127.0.0.1');
  await once(server, 'listening');
  const url = `http://127.0.0.1:${(server.address() as AddressInfo).port}`;
  /** Sets the server's environment variables to this service, and resets the service. */
  const connect = () => {
    Object.assign(service, { asked: [], answers: undefined, replyAfterProcessing: undefined });
    Object.assign(process.env, {
      DIAN_BILLING_API_URL: url,
      DIAN_BILLING_ADMIN_KEY: 'admin-key',
      DIAN_BILLING_TIMEOUT_MS: '',
      DIAN_STAND_IN: '',
    });
  };
  const close = () => {
    server.closeAllConnections();
    server.close();
  };
  return Object.assign(service, { url, connect, close });
}
