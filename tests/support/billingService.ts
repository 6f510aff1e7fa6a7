import { once } from 'node:events';
import { createServer, type ServerResponse } from 'node:http';
import type { AddressInfo } from 'node:net';
import { text } from 'node:stream/consumers';

// biome-ignore lint/suspicious/noExplicitAny: a test knows what the service is asked
type Json = any;

export interface Asked {
  call: string;
  key: string | undefined;
  /** By which it knows a document again. */
  documentKey: unknown;
  body: Json;
}

type Answering = (response: ServerResponse) => unknown;

export const says =
  (status: number, body: unknown = ''): Answering =>
  response =>
    response.writeHead(status).end(typeof body === 'string' ? body : JSON.stringify(body));
export const hangsUp: Answering = response => response.destroy();

const read = (body: string) => (body.startsWith('{') ? JSON.parse(body) : body);

/** Stands in for the billing service: keeps what it was asked, and accepts every document that reaches it. */
export async function aBillingService() {
  /** By the key that came with them. */
  const documents = new Map<unknown, object>();
  const service = {
    asked: [] as Asked[],
    /** Answers the next calls in another way, or not at all; what it gives nothing for is answered as ever. */
    answers: undefined as ((asked: Asked, response: ServerResponse) => unknown) | undefined,
    /** Does its work, and then answers in this way, or never. */
    spoils: undefined as Answering | undefined,
    /** What was asked under an address that ends in this way. */
    askedFor: (end: string) => service.asked.filter(({ call }) => call.endsWith(end)),
    /** Answers an invoice and the question for its state in this way. */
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
    if (service.spoils) return service.spoils(response);
    response.writeHead(reply ? 200 : 404).end(JSON.stringify(reply ?? { message: 'Not found' }));
  }).listen(0, '127.0.0.1');
  await once(server, 'listening');
  const url = `http://127.0.0.1:${(server.address() as AddressInfo).port}`;
  /** Leads the server here, where nothing is left of earlier tests. */
  const connect = () => {
    Object.assign(service, { asked: [], answers: undefined, spoils: undefined });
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
