import { once } from 'node:events';
import { createServer } from 'node:http';
import type { AddressInfo } from 'node:net';
import express, { type Express } from 'express';
import { db } from '../../server/lib/database.ts';
import type { Route } from '../../tests/support/routes.ts';

/** What stands under a name in a row; nothing where no column is called so. */
type Content = (name: string, row: number) => unknown;

/** The names that handlers have asked a form for, each list with those that they have asked its entries for. */
type Names = Map<string, Names>;

/** In a list, and in each list of its entries. */
const ENTRIES = [400, 5];

/** With the first one, twenty requests would be carried out once. The others ask what kind of value this is. */
const NEVER_THERE = ['request_id', 'then', 'toJSON'];

/**
 * Finds out what each route wants to be sent: its handler gets a form that holds whatever it is asked for, and nothing
 * that it does is stored.
 */
export async function learnForms(
  app: Express,
  routes: readonly Route[],
  content: Content,
  authorization: string,
) {
  /** Of all routes: whoever copies a form asks for no name. */
  const common: Names = new Map();
  let names: Names = new Map();
  const listener = express().use((request, response, next) => {
    // The steps before the routes walk through it.
    const get = () => (request.baseUrl ? askedForm(names, common, content) : {});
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

function askedForm(names: Names, common: Names, content: Content, row = 0, depth = 0): object {
  const read = (name: string) => {
    const entries = common.get(name) ?? new Map();
    common.set(name, entries);
    names.set(name, entries);
    return contentUnder(name, content, row, depth, entry =>
      askedForm(entries, entries, content, entry, depth + 1),
    );
  };
  const isMissing = (name: string | symbol) =>
    typeof name === 'symbol' || name in Object.prototype || NEVER_THERE.includes(name);
  return new Proxy(
    {},
    {
      get: (_, name) => (isMissing(name) ? undefined : read(String(name))),
      ownKeys: () => [...common.keys()],
      getOwnPropertyDescriptor: () => ({ enumerable: true, configurable: true }),
    },
  );
}

const writtenForm = (names: Names, content: Content, row = 0, depth = 0): object =>
  Object.fromEntries(
    [...names].map(([name, entries]) => [
      name,
      contentUnder(name, content, row, depth, entry => writtenForm(entries, content, entry, depth + 1)),
    ]),
  );

/** What no column is called, and ends in "s", is a long list. */
function contentUnder(
  name: string,
  content: Content,
  row: number,
  depth: number,
  entryOf: (entry: number) => object,
) {
  const known = content(name, row);
  if (known !== undefined) return known;
  const length = name.endsWith('s') ? (ENTRIES[depth] ?? 0) : 0;
  if (!length) return `${name} ${row}`;
  const keyOf = (entry: number) => (name.endsWith('_ids') ? content(name.slice(0, -1), entry) : undefined);
  return Array.from({ length }, (_, entry) => keyOf(row * length + entry) ?? entryOf(entry));
}
