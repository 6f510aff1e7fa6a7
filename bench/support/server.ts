import { freePort } from '../../tests/support/freePort.ts';
import { startServer } from '../../tests/support/serverProcess.ts';
import { databaseFile } from './newDatabase.ts';
import { owner } from './owner.ts';

/** A server in a process of its own. */
const startBenchServer = async (database: Record<string, string>) =>
  startServer({ ...database, PORT: String(await freePort()) });

/** Whom all requests go to: at first, the one on the new SQLite file. */
export let server = await startBenchServer({ DB_DIALECT: 'sqlite', DB_STORAGE: databaseFile });

/** Ends it in favour of one on another database. */
export async function moveServer(database: Record<string, string>): Promise<void> {
  await server.kill();
  server = await startBenchServer(database);
}

/** Those of every request, with the token of the shop's owner as soon as there is one. */
export const headers: Record<string, string> = { 'content-type': 'application/json' };

/** Gives the data of the answer. */
export async function send(method: string, path: string, body?: object) {
  const options = { method, headers, ...(body && { body: JSON.stringify(body) }) };
  const response = await fetch(server.address + path, options);
  const answer = await response.json();
  if (!response.ok) throw new Error(`${path} answered ${response.status}: ${answer.message}`);
  return answer.data;
}

export const post = (path: string, body: object) => send('POST', path, body);

/** Sends what follows in the name of a shop's owner. */
export async function signIn(account = owner): Promise<void> {
  headers.authorization = `Bearer ${(await post('/api/auth/login', account)).token}`;
}

/** Registers a shop that takes cash at one location, and signs its owner in. */
export async function openShop(account = owner): Promise<{ location_id: number; payment_method_id: number }> {
  const { email } = account;
  await post('/api/auth/register', { ...account, username: email, full_name: 'Rosa', company_name: email });
  await signIn(account);
  const { location_id } = await post('/api/locations', { name: 'Counter' });
  const { payment_method_id } = await post('/api/payment-methods', { name: 'Cash', type: 'CASH' });
  return { location_id, payment_method_id };
}

/** A terminal with its register open. */
export async function openTerminal({ location_id, payment_method_id }: Awaited<ReturnType<typeof openShop>>) {
  const registers = [{ name: 'Drawer', payment_method_ids: [payment_method_id] }];
  const form = { location_id, terminal_name: 'Till', registers };
  const { terminal_id } = await post('/api/pos-cash/terminals', form);
  const { session } = await post('/api/pos-cash/sessions/open', { terminal_id });
  return { terminal_id, session_id: session.session_id as number };
}
