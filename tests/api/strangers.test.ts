/*
 * Random requests of one shop's owner are aimed at the records of another shop. The test gives the
 * victim's records a marker name, dumps its rows, and then lets the stranger send fuzzed calls to
 * the app's own routes with one of the victim's ids mixed in. At the end no reply may have
 * contained the marker, and a second dump must equal the first. The first dump therefore has to
 * come after all preparation and before the first foreign request.
 */
import { expect, test, vi } from 'vitest';
import { routesOf } from '../support/routes.ts';

const { app } = await import('../../server/app.ts');
const { db } = await import('../../server/lib/database.ts');
const { readSchema } = await import('../../server/lib/schema/readSchema.ts');
const { Client } = await import('../../server/model/catalog/client.ts');
const { Location } = await import('../../server/model/catalog/location.ts');
const { PaymentMethod } = await import('../../server/model/sales/paymentMethod.ts');
const { anOpenShop } = await import('../support/shop.ts');
const { send } = await import('../support/server.ts');
const { aFuzzer } = await import('../support/fuzzer.ts');

/**
 * Sent once per foreign key below, so eight keys make 8 × 250 = 2000 requests.
 */
const REQUESTS = 250;
const NAME = 'Tesoro';

/** All rows of a company, including tables that refer to it only through another record. */
async function readRowsOfCompany(company_id: number) {
  // Tables with a company_id column are found through the schema, so a new one joins the
  // comparison by itself. A table without that column is compared only if it is in the list below.
  const tables = [...(await readSchema())].filter(([, { columns }]) => columns.has('company_id'));
  const own = tables.map(([name]) => `${name} WHERE company_id = ?`);
  const inside = [
    'inventory WHERE location_id IN (SELECT location_id FROM locations WHERE company_id = ?)',
    'stock_movements WHERE location_id IN (SELECT location_id FROM locations WHERE company_id = ?)',
    'pos_sale_items WHERE sale_id IN (SELECT sale_id FROM pos_sales WHERE company_id = ?)',
    'pos_sale_payments WHERE sale_id IN (SELECT sale_id FROM pos_sales WHERE company_id = ?)',
    'role_permissions WHERE role_id IN (SELECT role_id FROM roles WHERE company_id = ?)',
    'user_roles WHERE role_id IN (SELECT role_id FROM roles WHERE company_id = ?)',
  ];
  // Sorted by key, as the order of rows is otherwise undefined.
  return Promise.all(
    [...own, ...inside].map(rest => db.selectArrays(`SELECT * FROM ${rest} ORDER BY 1`, [company_id])),
  );
}

test('a request with ids of another company neither shows nor changes its records', async () => {
  vi.spyOn(console, 'error').mockImplementation(() => {});
  vi.spyOn(console, 'log').mockImplementation(() => {});
  const routes = routesOf(app.router);
  const shop = await anOpenShop({ products: [{ name: NAME }, { name: NAME }] });
  const role = await shop.owner.post('/api/roles', { name: 'guard', description: NAME });
  const victim = { ...shop, role_id: role.body.data.role_id };
  const { company_id, client_id, products } = victim;
  // Renames all rows of these models in the company, so that leaked clients, locations and payment
  // methods are recognised too, not just the products.
  for (const model of [Client, Location, PaymentMethod]) await model.update({ name: NAME }, { company_id });
  await victim.sell(products[0] ?? 0, 1, { client_id });
  await victim.sell(products[1] ?? 0, 2, { client_id, payment_status: 'PENDING' });
  const before = await readRowsOfCompany(company_id);

  const stranger = await anOpenShop({ products: [{}, {}] });
  const shown: string[] = [];
  // One foreign key at a time: the first one refused would hide that the others are never checked.
  const keys = [
    'location_id',
    'terminal_id',
    'session_id',
    'client_id',
    'cash',
    'products',
    'company_id',
    'role_id',
  ] as const;
  for (const [seed, key] of keys.entries()) {
    // The spread replaces a single id: in the round for client_id the fuzzer holds the victim's
    // client but the stranger's own terminal and location. The seeds run from 1 to 8, one per
    // round.
    const nextRequest = aFuzzer({ ...stranger, [key]: victim[key] }, routes, seed + 1);
    for (let sent = 0; sent < REQUESTS; sent += 1) {
      const { method, path, body } = nextRequest();
      const reply = await send(method, path, { token: stranger.owner.token, body });
      if (JSON.stringify(reply.body).includes(NAME)) shown.push(`${method} ${path}`);
    }
  }
  // Checks that the stranger is still signed in; otherwise every request would have been refused.
  expect((await stranger.owner.get('/api/products')).status).toBe(200);
  expect(shown).toEqual([]);
  expect(await readRowsOfCompany(company_id)).toEqual(before);
});
