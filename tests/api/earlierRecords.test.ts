import { expect, test } from 'vitest';
import { db } from '../../server/lib/database.ts';
import { not } from '../../server/lib/model/conditions.ts';
import { syncSchema } from '../../server/lib/schema/syncSchema.ts';
import { Role } from '../../server/model/access/role.ts';
import { RegisterSession } from '../../server/model/cash/registerSession.ts';
import { Client } from '../../server/model/catalog/client.ts';
import { Location } from '../../server/model/catalog/location.ts';
import { Product } from '../../server/model/catalog/product.ts';
import { PosTerminal } from '../../server/model/sales/posTerminal.ts';
import { bootstrapDatabase } from '../../server/services/databaseBootstrap.ts';
import { completeRecords } from '../../server/services/earlierRecords.ts';
import { aColleague, anOwner, type Person } from '../support/server.ts';
import { anOpenShop } from '../support/shop.ts';

/** What a start does when it finds a database of the version before. */
const upgrade = () => completeRecords(new Set(['roles.last_possible_maker']));

test('a product that an earlier version has deleted shows its number, and its sales can be changed', async () => {
  const shop = await anOpenShop({ products: [{ stock: 10 }, {}] });
  const [product = 0] = shop.products;
  const { sale_id } = (await shop.sell(product, 3)).body.data.sale;
  await Product.destroy({ product_id: product });
  await upgrade();

  const sale = await shop.owner.get(`/api/pos-sales/${sale_id}`);
  const [line] = sale.body.data.saleItems;
  expect(line.product).toMatchObject({ name: `Producto #${product}` });
  const offered = await shop.owner.get('/api/products');
  expect(offered.body.data).toHaveLength(1);
  const { status } = await shop.owner.put(`/api/pos-sales/${sale_id}`, {
    saleItems: [{ ...line, sold_item_id: line.item_id, quantity: 2 }],
    total_amount: 2000,
  });
  expect(status).toBe(200);
  expect(await shop.stockOf(product)).toBe(8);
});

test('a role whose maker is unknown is changed by all who were there, until another company uses it', async () => {
  const serverOwner = await anOwner();
  const owner = await anOwner();
  const { role_id } = await Role.create({ name: 'baker' });
  await upgrade();
  const newcomer = await anOwner();

  const mayChange = async (person: Person) => {
    const list = await person.get('/api/roles?search=baker');
    const { status } = await person.put(`/api/roles/${role_id}`, { description: person.email });
    return [list.body.data[0].may_change, status];
  };
  expect(await mayChange(owner)).toEqual([true, 200]);
  expect(await mayChange(newcomer)).toEqual([false, 403]);
  await aColleague(owner, 'baker');
  expect(await mayChange(owner)).toEqual([true, 200]);
  await aColleague(serverOwner, 'baker');
  expect(await mayChange(owner)).toEqual([false, 403]);

  const common = await Role.findAll({ where: { name: not('baker'), last_possible_maker: not(null) } });
  expect(common).toEqual([]);
});

test('a register session of an earlier version belongs where it sold, although its terminal has moved or gone', async () => {
  const shop = await anOpenShop({ products: [{ stock: 10 }] });
  const { owner, company_id, location_id, terminal_id, session_id } = shop;
  await shop.sell(shop.products[0] as number, 1);
  await owner.post(`/api/pos-cash/sessions/${session_id}/close`);
  const opening = await owner.post('/api/pos-cash/sessions/open', { terminal_id });
  await owner.post(`/api/pos-cash/sessions/${opening.body.data.session.session_id}/close`);
  const other = await Location.create({ company_id, name: 'Bodega' });
  const placesOf = async () => {
    await RegisterSession.update({ location_id: null }, { company_id });
    await completeRecords(new Set(['pos_register_sessions.location_id']));
    const sessions = await RegisterSession.findAll({ where: { company_id }, order: { session_id: 'asc' } });
    return sessions.map(session => session.location_id);
  };
  await PosTerminal.update({ location_id: other.location_id }, { terminal_id });
  expect(await placesOf()).toEqual([location_id, other.location_id]);
  await PosTerminal.destroy({ terminal_id });
  expect(await placesOf()).toEqual([location_id, location_id]);
});

test('what an upgrade left undone when its server ended is done at the next start', async () => {
  const { owner, sell, products, client_id } = await anOpenShop();
  const { sale_id } = (await sell(products[0] as number, 1, { client_id })).body.data.sale;
  await Client.destroy({ client_id });
  await db.run('ALTER TABLE clients DROP COLUMN deleted_at');
  const end = new Error('The server ended');
  const upgrading = db.transaction(async () => {
    await syncSchema([Client.definition]);
    throw end;
  });
  await expect(upgrading).rejects.toBe(end);

  await bootstrapDatabase();
  const { body } = await owner.get(`/api/pos-sales/${sale_id}`);
  expect(body.data.client).toMatchObject({ name: `Cliente #${client_id}` });
});
