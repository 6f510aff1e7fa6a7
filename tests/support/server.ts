// Must be imported before the server: it records where routers are mounted, for tests that list all routes.
import './routes.ts';
import { once } from 'node:events';
import { createServer } from 'node:http';
import type { AddressInfo } from 'node:net';
import { app } from '../../server/app.ts';
import { db } from '../../server/lib/database.ts';
import { prepareRegistration, registerUser } from '../../server/services/access/authService.ts';
import { createSchema } from './schema.ts';

/** The real server in the test process, on a new database and a free port. It ends with the process. */
await createSchema();
const server = createServer(app).listen(0, '127.0.0.1');
await once(server, 'listening');
export const address = `http://127.0.0.1:${(server.address() as AddressInfo).port}`;

// biome-ignore lint/suspicious/noExplicitAny: a test knows what it asked for
type Json = any;

export interface Reply {
  status: number;
  headers: Headers;
  body: Json;
}

interface Sending {
  token?: string | undefined;
  headers?: Record<string, string>;
  /** Sent as JSON, unless it is `FormData`. */
  body?: unknown;
}

/** Sends one request. The body of the response is parsed if it is JSON, and text otherwise. */
export async function send(
  method: string,
  path: string,
  { token, headers, body }: Sending = {},
): Promise<Reply> {
  const isForm = body instanceof FormData;
  const response = await fetch(address + path, {
    method,
    headers: {
      ...(token && { authorization: `Bearer ${token}` }),
      ...(body !== undefined && !isForm && { 'content-type': 'application/json' }),
      ...headers,
    },
    body: isForm || body === undefined ? (body as FormData) : JSON.stringify(body),
  });
  const text = await response.text();
  const isJson = response.headers.get('content-type')?.includes('json');
  return { status: response.status, headers: response.headers, body: isJson ? JSON.parse(text) : text };
}

/** A signed-in user, with a method for each kind of request. */
export interface Person {
  user: Json;
  token: string;
  email: string;
  password: string;
  get(path: string): Promise<Reply>;
  post(path: string, body?: unknown): Promise<Reply>;
  put(path: string, body?: unknown): Promise<Reply>;
  patch(path: string, body?: unknown): Promise<Reply>;
  delete(path: string, body?: object): Promise<Reply>;
}

/** The permissions of a user as sorted names, as in "products.read". */
export const rightsOf = ({ permissions }: { permissions: Record<string, string[]> }) =>
  Object.entries(permissions)
    .flatMap(([resource, actions]) => actions.map(action => `${resource}.${action}`))
    .sort();

let people = 0;

/**
 * Registers a new company with its first user, an "admin", and signs that user in. Each registration has its own client
 * address, so that the rate limiter does not refuse it.
 */
export async function anOwner(details: Record<string, unknown> = {}): Promise<Person> {
  people += 1;
  const account = {
    username: `owner${people}`,
    email: `owner${people}@shop.co`,
    full_name: `Owner ${people}`,
    password: 'secret-1',
    company_name: `Shop ${people}`,
    ...details,
  };
  const device = `device ${people}`;
  const registration = await prepareRegistration({ address: device, connection: device }, account);
  await db.transaction(() => registerUser(registration));
  return signIn(account.email, account.password);
}

/** Creates a user of the owner's company with this role, and signs that user in. */
export async function aColleague(
  owner: Person,
  role: string,
  details: Record<string, unknown> = {},
): Promise<Person> {
  people += 1;
  const account = {
    username: `${role}${people}`,
    email: `${role}${people}@shop.co`,
    full_name: `Colleague ${people}`,
    password: 'secret-1',
    role,
    ...details,
  };
  const { status, body } = await owner.post('/api/users', account);
  if (status !== 201) throw new Error(`The user was refused: ${body.message}`);
  return signIn(account.email, account.password);
}

export async function signIn(email: string, password: string): Promise<Person> {
  const { status, body } = await send('POST', '/api/auth/login', { body: { email, password } });
  if (status !== 200) throw new Error(`The sign-in was refused: ${body.message}`);
  const { token, user } = body.data;
  const by = (method: string) => (path: string, content?: unknown) =>
    send(method, path, { token, body: content });
  return {
    user,
    token,
    email,
    password,
    get: by('GET'),
    post: by('POST'),
    put: by('PUT'),
    patch: by('PATCH'),
    delete: by('DELETE'),
  };
}
