import { once } from 'node:events';
import { createServer } from 'node:http';
import type { AddressInfo } from 'node:net';
import express, { type Express } from 'express';
import { db } from '../../server/lib/database.ts';
import type { Route } from '../../tests/support/routes.ts';

/** Value of a form field in a row. Undefined if no column has this name. */
type ValueOf = (name: string, row: number) => unknown;

/** Field names that a handler has read from its form, with the names read from the entries of lists. */
type RequestedNames = Map<string, RequestedNames>;

/** Length of a list in the form, and of a list within its entries. */
const LIST_LENGTHS = [400, 5];

/**
 * Missing in all forms. `request_id` would make the server treat repeated requests as one. The others are read by
 * JavaScript itself, to check the type.
 */
const MISSING_NAMES = ['request_id', 'then', 'toJSON'];

/**
 * Determines the form of each route: its handler receives a proxy that records the requested fields and returns a value
 * for each. Everything runs in a transaction that is rolled back.
 */
export async function learnForms(
  app: Express,
  routes: readonly Route[],
  content: ValueOf,
  authorization: string,
) {
  /** Fields of all routes, for handlers that copy the whole form instead of reading single fields. */
  const common: RequestedNames = new Map();
  let names: RequestedNames = new Map();
  const listener = express().use((request, response, next) => {
    // Middleware before the routes gets an empty form, because it reads all fields.
    const get = () => (request.baseUrl ? recordingForm(names, common, content) : {});
    Object.defineProperty(request, 'body', { get, set() {} });
    const answered = once(response, 'close');
    const work = async () => {
      next();
      await answered;
      throw new Error('None of this is stored');
    };
    db.transaction(work).catch(() => {});
  }, app);
  const server = createServer(listener).listen(0, '127.0.0.1');
  await once(server, 'listening');
  const { port } = server.address() as AddressInfo;
  const forms: string[] = [];
  for (const { method, path } of routes) {
    names = new Map();
    await fetch(`http://127.0.0.1:${port}${path}`, { method, headers: { authorization } });
    forms.push(JSON.stringify(writtenForm(names, content)));
  }
  server.close();
  return forms;
}

function recordingForm(
  names: RequestedNames,
  common: RequestedNames,
  content: ValueOf,
  row = 0,
  depth = 0,
): object {
  const read = (name: string) => {
    const entries = common.get(name) ?? new Map();
    common.set(name, entries);
    names.set(name, entries);
    return valueUnder(name, content, row, depth, entry =>
      recordingForm(entries, entries, content, entry, depth + 1),
    );
  };
  const isMissing = (name: string | symbol) =>
    typeof name === 'symbol' || name in Object.prototype || MISSING_NAMES.includes(name);
  return new Proxy(
    {},
    {
      get: (_, name) => (isMissing(name) ? undefined : read(String(name))),
      ownKeys: () => [...common.keys()],
      getOwnPropertyDescriptor: () => ({ enumerable: true, configurable: true }),
    },
  );
}

const writtenForm = (names: RequestedNames, content: ValueOf, row = 0, depth = 0): object =>
  Object.fromEntries(
    [...names].map(([name, entries]) => [
      name,
      valueUnder(name, content, row, depth, entry => writtenForm(entries, content, entry, depth + 1)),
    ]),
  );

/** Field names without a column that end in "s" are treated as long lists. */
function valueUnder(
  name: string,
  content: ValueOf,
  row: number,
  depth: number,
  entryOf: (entry: number) => object,
) {
  const known = content(name, row);
  if (known !== undefined) return known;
  const length = name.endsWith('s') ? (LIST_LENGTHS[depth] ?? 0) : 0;
  if (!length) return `${name} ${row}`;
  const keyOf = (entry: number) => (name.endsWith('_ids') ? content(name.slice(0, -1), entry) : undefined);
  return Array.from({ length }, (_, entry) => keyOf(row * length + entry) ?? entryOf(entry));
}
