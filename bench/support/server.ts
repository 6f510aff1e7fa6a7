import { freePort } from '../../tests/support/freePort.ts';
import { startServer } from '../../tests/support/serverProcess.ts';
import { databaseFile } from './newDatabase.ts';
import { owner } from './owner.ts';

/** Starts a server as a child process. */
const startBenchServer = async (database: Record<string, string>) =>
  startServer({ ...database, PORT: String(await freePort()) });

/** Server that receives all requests. The first one uses the new SQLite file. */
export let server = await startBenchServer({ DB_DIALECT: 'sqlite', DB_STORAGE: databaseFile });

/** Replaces the server by one on another database. */
export async function restartServerWith(database: Record<string, string>): Promise<void> {
  await server.kill();
  server = await startBenchServer(database);
}

/** Headers of all requests. Contain the user's token after the sign-in. */
export const headers: Record<string, string> = { 'content-type': 'application/json' };

/** Sends a request and returns the `data` member of its response. */
export async function send(method: string, path: string, body?: object) {
  const options = { method, headers, ...(body && { body: JSON.stringify(body) }) };
  const response = await fetch(server.address + path, options);
  const answer = await response.json();
  if (!response.ok) throw new Error(`${path} answered ${response.status}: ${answer.message}`);
  return answer.data;
}

export const post = (path: string, body: object) => send('POST', path, body);

/** Signs in a shop's owner for all following requests. */
export async function signIn(account = owner): Promise<void> {
  headers.authorization = `Bearer ${(await post('/api/auth/login', account)).token}`;
}

/** Registers a shop with one location and cash payment, and signs in its owner. */
export async function openShop(account = owner): Promise<{ location_id: number; payment_method_id: number }> {
  const { email } = account;
  await post('/api/auth/register', { ...account, username: email, full_name: 'Rosa', company_name: email });
  await signIn(account);
  const { location_id } = await post('/api/locations', { name: 'Counter' });
  const { payment_method_id } = await post('/api/payment-methods', { name: 'Cash', type: 'CASH' });
  return { location_id, payment_method_id };
}

/** Creates a terminal and opens its register session. */
export async function openTerminal({ location_id, payment_method_id }: Awaited<ReturnType<typeof openShop>>) {
  const registers = [{ name: 'Drawer', payment_method_ids: [payment_method_id] }];
  const form = { location_id, terminal_name: 'Till', registers };
  const { terminal_id } = await post('/api/pos-cash/terminals', form);
  const { session } = await post('/api/pos-cash/sessions/open', { terminal_id });
  return { terminal_id, session_id: session.session_id as number };
}
