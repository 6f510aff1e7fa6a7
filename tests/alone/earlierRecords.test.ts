/*
 * Puts the database into states that earlier versions left behind, runs the update on it and
 * checks, mostly through the API, that the records keep their meaning. The old states are made by
 * clearing or dropping columns, by restoring former unique indexes, or by deleting the entry in
 * `Upgrade` that marks a step as done. Then a test runs either the record migrations for the
 * columns it names, the payment migration, or the complete `bootstrapDatabase`. Index and column
 * changes affect the database that all tests here share, so a test that makes them also has to run
 * the start that puts the schema right again.
 */
import { expect, test } from 'vitest';
import { db } from '../../server/lib/database.ts';
import { not } from '../../server/lib/model/conditions.ts';
import { syncSchema } from '../../server/lib/schema/syncSchema.ts';
import { migrateRecords } from '../../server/migrations/index.ts';
import { migratePayments } from '../../server/migrations/migratePayments.ts';
import { Role } from '../../server/model/access/role.ts';
import { UserRole } from '../../server/model/access/userRole.ts';
import { CashFundMovement } from '../../server/model/cash/cashFundMovement.ts';
import { OperationalCycle } from '../../server/model/cash/operationalCycle.ts';
import { RegisterSession } from '../../server/model/cash/registerSession.ts';
import { SalePayment } from '../../server/model/cash/salePayment.ts';
import { Client } from '../../server/model/catalog/client.ts';
import { Inventory } from '../../server/model/catalog/inventory.ts';
import { Location } from '../../server/model/catalog/location.ts';
import { Product } from '../../server/model/catalog/product.ts';
import { ProductPresentation } from '../../server/model/catalog/productPresentation.ts';
import { DianDocument } from '../../server/model/invoicing/dianDocument.ts';
import { PosSale } from '../../server/model/sales/posSale.ts';
import { PosTerminal } from '../../server/model/sales/posTerminal.ts';
import { Upgrade } from '../../server/model/upgrade.ts';
import { bootstrapDatabase } from '../../server/services/databaseBootstrap.ts';
import { upgradePayments } from '../support/earlierPayments.ts';
import { aSaleToInvoice } from '../support/invoicing.ts';
import { aColleague, anOwner, type Person, rightsOf, signIn } from '../support/server.ts';
import { anOpenShop, aShop, type OpenShop } from '../support/shop.ts';

/** Runs the migrations of a start with a database of the previous version. */
const upgrade = () => migrateRecords(new Set(['roles.stands_for']));

test('a product that an earlier version has deleted shows its number, and its sales can be changed', async () => {
  const shop = await anOpenShop({ products: [{ stock: 10 }, {}] });
  const [product = 0] = shop.products;
  const { sale_id } = (await shop.sell(product, 3)).body.data.sale;
  // From here on the sale refers to a product that is gone, which is the state that the update has
  // to repair.
  await Product.destroy({ product_id: product });
  await upgrade();

  const sale = await shop.owner.get(`/api/pos-sales/${sale_id}`);
  const [line] = sale.body.data.saleItems;
  expect(line.product).toMatchObject({ name: `Producto #${product}` });
  // The repaired product serves its old sales only: of the two products, just the other one is
  // still offered.
  const offered = await shop.owner.get('/api/products');
  expect(offered.body.data).toHaveLength(1);
  const { status } = await shop.owner.put(`/api/pos-sales/${sale_id}`, {
    saleItems: [{ ...line, sold_item_id: line.item_id, quantity: 2 }],
    total_amount: 2000,
  });
  expect(status).toBe(200);
  // 10 pieces less the 3 sold left 7; reducing the line to 2 puts one back, which gives 8. The
  // change refers to the stored line by `sold_item_id`.
  expect(await shop.stockOf(product)).toBe(8);
});

test('an invoice whose sale was cancelled before the update still needs its credit note', async () => {
  process.env.DIAN_STAND_IN = '1';
  const { owner, sale_id, invoiceNextClient } = await aSaleToInvoice();
  const { dian_document_id } = (await invoiceNextClient()).body.data;
  await owner.post(`/api/dian/documents/${dian_document_id}/send`);
  await owner.post(`/api/pos-sales/${sale_id}/cancel`);
  // Clears what the cancellation has recorded. The migration must find out again, from the invoice
  // and its cancelled sale, that a credit note is due.
  await DianDocument.update({ due: null }, { dian_document_id });
  await migrateRecords(new Set(['dian_documents.due']));
  const { data } = (await owner.get('/api/dian/documents')).body;
  expect(data).toMatchObject([{ status: 'ACCEPTED', credit_note_due: true }]);
});

/** Restores the state of the previous version: companies shared roles, whose names were unique. */
async function shareRoles() {
  // Moves the users from the companies' own roles to the shared ones: with a role 12 that stands
  // for 3, its users get 3, while a role without `stands_for` keeps its users. This must precede
  // the deletion below, because afterwards the subquery would no longer find role 12.
  await db.run(
    `UPDATE user_roles SET role_id = (
       SELECT COALESCE(stands_for, role_id) FROM roles WHERE roles.role_id = user_roles.role_id)`,
  );
  await Role.destroy({ stands_for: not(null) });
  // Possible only now, since the deleted roles could have the same names as the shared ones.
  await db.run('CREATE UNIQUE INDEX only_one ON roles (name)');
}

const signInAgain = ({ email, password }: Person) => signIn(email, password);

/**
 * In alphabetical order, like the permission lists of `ROLE_CHANGES`, because `requireRights`
 * compares them with sorted names.
 */
const SELLER = ['posOrders.create', 'profile.read'];

interface RoleChange {
  /**
   * Index of the shop whose owner makes the change.
   */
  by: 0 | 1;
  role: string;
  /** If undefined, the role is removed from its users and deleted. */
  change?: { name?: string; permissions?: string[] };
}

/**
 * The steps run in order and build on each other. Shop 0, for example, first reduces "mesero" to
 * one permission, then shop 1 extends its role of the same name, and then shop 0 renames its own
 * one. A change that reached the shared role would show up at the other shop.
 */
const ROLE_CHANGES: RoleChange[] = [
  { by: 0, role: 'cashier', change: { permissions: [...SELLER, 'reports.read'] } },
  { by: 1, role: 'cashier', change: { name: 'cajera' } },
  { by: 0, role: 'mesero', change: { permissions: ['profile.read'] } },
  { by: 1, role: 'mesero', change: { permissions: ['clients.read', ...SELLER] } },
  { by: 0, role: 'mesero', change: { name: 'camarero' } },
  { by: 0, role: 'vendor' },
  { by: 1, role: 'vendor', change: { name: 'mesero de noche', permissions: SELLER } },
];

/** Adds three users to each of two shops. The first shop created two of the roles, which the second one shares. */
async function hirePeople(shops: readonly [OpenShop, OpenShop]) {
  const staff: { shop: OpenShop; role: string; rights: string[]; person: Person }[] = [];
  for (const shop of shops) {
    for (const role of ['cashier', 'mesero', 'vendor']) {
      // Everyone starts as a cashier, because the other two roles are created only after the
      // hiring.
      const person = await aColleague(shop.owner, 'cashier', { location_id: shop.location_id });
      // The rights of a cashier are read from the new person, so the test does not depend on what
      // that role contains by default.
      staff.push({ shop, role, person, rights: role === 'cashier' ? rightsOf(person.user) : SELLER });
    }
  }
  for (const name of ['mesero', 'vendor']) {
    const { body } = await shops[0].owner.post('/api/roles', { name, permissions: SELLER });
    const people = staff.filter(({ role }) => role === name).map(({ person }) => person.user.user_id);
    // Gives the role of the first shop to people of both shops, which is how companies shared
    // roles before the update.
    await UserRole.update({ role_id: body.data.role_id }, { user_id: people });
  }
  return staff;
}

test('after the update, a company that changes a role changes it only for its own users', async () => {
  const shops = [await anOpenShop(), await anOpenShop()] as const;
  const staff = await hirePeople(shops);
  await shareRoles();
  // Signs everyone in before the update, so that their tokens contain the shared roles.
  for (const member of staff) member.person = await signInAgain(member.person);
  const owners = [await signInAgain(shops[0].owner), await signInAgain(shops[1].owner)] as const;
  // Without this column the database looks like one of the previous version, so that
  // `bootstrapDatabase` has to add it and separate the roles.
  await db.run('ALTER TABLE roles DROP COLUMN stands_for');
  await bootstrapDatabase();

  // Compares the expected rights of all six people in two ways: as their owner sees them in the
  // list of roles, and as they get them in their own profile with the session from before the
  // update.
  const requireRights = async (after: unknown) => {
    for (const { shop, person, rights } of staff) {
      const { get } = owners[shop === shops[0] ? 0 : 1];
      const shown = (await get(`/api/roles/users/${person.user.user_id}/roles`)).body.data;
      const named = shown.flatMap((role: { permissions: { name: string }[] }) => role.permissions);
      expect(named.map(({ name }: { name: string }) => name).sort()).toEqual(rights);
      const { status, body } = await person.get('/api/auth/profile');
      // A person without a role may be refused the profile, which counts as having no rights. The
      // last change is given as the message, so that a failure tells which step caused it.
      expect(status === 200 ? rightsOf(body.data) : [], JSON.stringify(after)).toEqual(rights);
    }
  };
  await requireRights('the update');
  for (const { by, role, change } of ROLE_CHANGES) {
    const { get, put, delete: remove } = owners[by];
    // Looked up by the owner concerned in each step, since after the update the same name belongs
    // to a different role in each shop.
    const path = `/api/roles/${(await get(`/api/roles?name=${role}`)).body.data[0].role_id}`;
    // The member's own `role` is reached through `has`, as the name `role` is already taken by the
    // loop.
    for (const member of staff.filter(({ shop, ...has }) => shop === shops[by] && has.role === role)) {
      member.role = change?.name ?? role;
      // A change without permissions, such as a mere renaming, leaves the expected rights as they
      // were; a deleted role leaves none.
      member.rights = change ? (change.permissions ?? member.rights) : [];
      if (change) continue;
      // A role that somebody still holds cannot be deleted. Only when the user has given it up
      // does the deletion after this loop succeed.
      expect((await remove(path)).status).toBe(400);
      await put(`/api/users/${member.person.user.user_id}`, { role: '' });
    }
    expect((await (change ? put(path, change) : remove(path))).status).toBe(200);
    // Checks everyone after each single change, so an effect on the other shop is noticed at the
    // step where it occurs.
    await requireRights({ by, role, change });
  }

  const selling = staff.filter(({ rights }) => rights.includes('posOrders.create'));
  // The cashier of shop 0 and all three people of shop 1. The other two of shop 0 have lost the
  // right, one by reduced permissions and one by the deleted role.
  expect(selling).toHaveLength(4);
  for (const { shop, person } of selling) {
    const { location_id, terminal_id, cash, products } = shop;
    const saleItems = [{ product_id: products[0], quantity: 1, unit_price: 1000 }];
    const sale = { location_id, terminal_id, payment_method_id: cash, total_amount: 1000, saleItems };
    // The right must also work in practice: these people sell with the sessions that they got
    // before the update.
    expect((await person.post('/api/pos-cash/sales', sale)).status).toBe(201);
  }

  // A page that was open during the update still sends the earlier key of the role.
  const [cashier] = staff;
  // The former shared role still exists as a row without a company. Requests with its id must
  // reach the role that stands for it in the caller's company, so shop 0 sees only its own cashier
  // and not the one of shop 1.
  const { role_id } = (await Role.findOne({ where: { company_id: null, name: 'cashier' } })) ?? {};
  const user_id = cashier?.person.user.user_id;
  const holders = `/api/roles/${role_id}/users`;
  expect((await owners[0].get(holders)).body.data).toMatchObject([{ user_id }]);
  const again = await owners[0].post(`${holders}/${user_id}`);
  expect(again.body.message).toBe('User already has this role');
  expect((await owners[0].delete(`${holders}/${user_id}`)).status).toBe(200);
  expect((await owners[0].get(holders)).body.data).toEqual([]);
});

test('after the update, an article number and a user name belong to their company', async () => {
  const [first, second] = [await anOwner(), await anOwner()];
  // These indexes make article numbers and user names unique on the whole server, as they were
  // before the update.
  await db.run('CREATE UNIQUE INDEX ux_products_sku ON products (sku)');
  await db.run('CREATE UNIQUE INDEX username ON users (username)');
  const till = (email: string) => ({ username: 'caja1', full_name: 'Caja 1', email, password: 'secret-1' });
  // Returns two statuses, first that of the product and then that of the user.
  const add = async ({ post }: Person, email: string) => [
    (await post('/api/products', { name: 'Arroz', sku: '001' })).status,
    (await post('/api/users', till(email))).status,
  ];
  expect(await add(first, 'caja1@first.co')).toEqual([201, 201]);
  // The former indexes still reject the values of the first company, although the second one has
  // not used them.
  expect(await add(second, 'caja1@second.co')).toEqual([400, 409]);
  await bootstrapDatabase();
  expect(await add(second, 'caja1@second.co')).toEqual([201, 201]);
  // Within one company both values remain unique. The email is a new one, so the user can only be
  // refused because of the name.
  expect(await add(second, 'caja2@second.co')).toEqual([400, 400]);
});

test('the update sets tiny stock remainders of earlier rounding errors to zero, once', async () => {
  const { owner, products, stockOf } = await aShop({ products: [{ stock: 0.00001 }, { stock: 0.0001 }] });
  const [eggs = 0, saffron = 0] = products;
  // Without its entry the step counts as not done yet and runs again, this time on the stock
  // created above.
  await Upgrade.destroy({ name: 'rounding errors in stock' });
  await upgrade();
  // 0.00001 is taken for a rounding error and becomes 0, whereas 0.0001 is kept as real stock.
  expect([await stockOf(eggs), await stockOf(saffron)]).toEqual([0, 0.0001]);
  expect((await owner.delete(`/api/products/${eggs}`)).status).toBe(200);

  // The step is marked as done by now, so the same tiny quantity must survive a further update.
  await Inventory.update({ quantity: 0.00001 }, { product_id: saffron });
  await upgrade();
  expect(await stockOf(saffron)).toBe(0.00001);
});

test('after the update, presentations at the proposed price follow that of their product, and others do not', async () => {
  const { owner, products } = await aShop({ products: [{ price: 2500 }] });
  const [product_id] = products;
  // The proposed price is the product's price times the units: 2500 × 0.333333 gives 833.33, so
  // the first two follow the product. Six units would cost 15,000, so 14,000 is a price of its
  // own.
  const presentations = [
    { name: 'Botella', equivalence_units: 1, sale_price: 2500 },
    { name: 'Tercio', equivalence_units: 0.333333, sale_price: 833.33 },
    { name: 'Paca', equivalence_units: 6, sale_price: 14_000 },
  ];
  await owner.put('/api/product-presentations/bulk', { product_id, presentations });
  // Marks all three alike, so that the migration has to tell them apart by their prices alone.
  await ProductPresentation.update({ has_own_price: true }, { product_id });
  await migrateRecords(new Set(['product_presentations.has_own_price']));
  await owner.put(`/api/products/${product_id}`, { selling_price: 3000 });
  const { body } = await owner.get(`/api/product-presentations/by-product/${product_id}`);
  // With the new price of 3000, a third is 999.999 and is rounded to 1000. The pack keeps its own
  // price.
  expect(body.data).toMatchObject([{ sale_price: 3000 }, { sale_price: 1000 }, { sale_price: 14_000 }]);
});

test('after the update, a sixth that was typed as 0.1667 is one, but not of a litre', async () => {
  const { owner, products } = await aShop({ products: [{}, {}] });
  const [pack, wine] = products;
  await owner.put(`/api/products/${wine}`, { unit: 'l' });
  for (const product_id of products) {
    await owner.post('/api/product-presentations', {
      product_id,
      name: 'Parte',
      sale_price: 500,
      equivalence_units: 0.5,
    });
  }
  // Written straight to the table, so that the rounded value is stored as it is, whatever the
  // endpoint would make of it.
  await ProductPresentation.update({ equivalence_units: 0.1667 }, { product_id: products });
  await Upgrade.destroy({ name: 'sizes of parts' });
  await upgrade();
  const sizeOf = async (product_id: number | undefined) =>
    (await ProductPresentation.findOne({ where: { product_id } }))?.equivalence_units;
  // A sixth is 0.166667 to six places, so 0.1667 of a pack is corrected. Of a litre, 0.1667 can be
  // a real measure and stays.
  expect([await sizeOf(pack), await sizeOf(wine)]).toEqual([0.166667, 0.1667]);
});

test('after the update, a register session has the location of its sales, even if its terminal was moved or deleted', async () => {
  const shop = await anOpenShop({ products: [{ stock: 10 }] });
  const { owner, company_id, location_id, terminal_id, session_id } = shop;
  await shop.sell(shop.products[0] as number, 1);
  await owner.post(`/api/pos-cash/sessions/${session_id}/close`);
  // This second session is closed without a sale, so its location cannot be taken from one.
  const opening = await owner.post('/api/pos-cash/sessions/open', { terminal_id });
  await owner.post(`/api/pos-cash/sessions/${opening.body.data.session.session_id}/close`);
  const other = await Location.create({ company_id, name: 'Bodega' });
  // Clears the locations and runs their migration again, so that one test can try several states
  // of the terminal. The results are in the order in which the sessions were opened.
  const placesOf = async () => {
    await RegisterSession.update({ location_id: null }, { company_id });
    await migrateRecords(new Set(['pos_register_sessions.location_id']));
    const sessions = await RegisterSession.findAll({ where: { company_id }, order: { session_id: 'asc' } });
    return sessions.map(session => session.location_id);
  };
  await PosTerminal.update({ location_id: other.location_id }, { terminal_id });
  // The first session keeps the place of its sale although the terminal has moved; the one without
  // sales gets the terminal's present place.
  expect(await placesOf()).toEqual([location_id, other.location_id]);
  await PosTerminal.destroy({ terminal_id });
  // With the terminal gone, the session without sales gets the same location as the one with a
  // sale.
  expect(await placesOf()).toEqual([location_id, location_id]);
});

test.runIf(db.dialect === 'mysql')('the server starts with a foreign key of an earlier version', async () => {
  // MySQL does not let an index go while a foreign key needs it, so a start that removes the index
  // must deal with the key first. The test passes if the start does not fail.
  await db.run('CREATE INDEX ix_former_closer ON pos_sale_accounts (closed_by)');
  await db.run('ALTER TABLE pos_sale_accounts ADD FOREIGN KEY (closed_by) REFERENCES users (user_id)');
  await bootstrapDatabase();
});

test('an upgrade that was interrupted is completed at the next start', async () => {
  const { owner, sell, products, client_id } = await anOpenShop();
  const { sale_id } = (await sell(products[0] as number, 1, { client_id })).body.data.sale;
  await Client.destroy({ client_id });
  // The client is missing and so is the column, as in a database that has not been updated yet.
  await db.run('ALTER TABLE clients DROP COLUMN deleted_at');
  const end = new Error('The server ended');
  // Ends after the schema change but before the records are migrated. MySQL commits an `ALTER
  // TABLE` at once, so there the new column remains, while SQLite takes it back. The next start
  // must complete the work in both cases.
  const upgrading = db.transaction(async () => {
    await syncSchema([Client.definition]);
    throw end;
  });
  // Compares with the very same error object, so a failure in `syncSchema` itself would not pass
  // for the interruption.
  await expect(upgrading).rejects.toBe(end);

  await bootstrapDatabase();
  const { body } = await owner.get(`/api/pos-sales/${sale_id}`);
  expect(body.data.client).toMatchObject({ name: `Cliente #${client_id}` });
});

test('the update gives each paid sale its payments and each payment its session, also after an interruption or in two servers at once', async () => {
  const shop = await anOpenShop();
  const { company_id, location_id, terminal_id, cash, card, owner } = shop;
  const at = (time: string) => `2024-03-10 ${time}`;
  const register = { company_id, terminal_id, status: 'CLOSED' };
  const open = async (opened_at: string, closed_at: string) =>
    (await RegisterSession.create({ ...register, opened_at, closed_at })).session_id;
  // The two sessions meet at 12:00:00, so that a sale at exactly this time fits both.
  const morning = await open(at('08:00:00'), at('12:00:00'));
  const noon = await open(at('12:00:00'), at('18:00:00'));
  const place = { company_id, location_id, terminal_id, cashier_id: owner.user.user_id };
  // Stores the sale through the model, without a payment, as an earlier version did. The number
  // contains the company and the time, which keeps it distinct.
  const sell = async (sale_date: string, more = {}) => {
    const invoice_number = `${company_id} ${sale_date}`;
    const sale = { ...place, payment_method_id: cash, total_amount: 99.5, invoice_number, sale_date };
    return (await PosSale.create({ ...sale, ...more })).sale_id;
  };
  // A sale at the shared limit belongs to the earlier session, one a second later to the next. The
  // sale at 18:00:01 is after the last closing and gets no session.
  const sales = [
    { sale: await sell(at('08:00:00')), session: morning },
    { sale: await sell(at('12:00:00')), session: morning },
    { sale: await sell(at('12:00:01')), session: noon },
    { sale: await sell(at('18:00:01')), session: null },
  ];
  const lent = await sell(at('13:00:00'), { payment_status: 'PENDING', payment_method_id: null });
  // Part of a debt, received at 19:00 when no session was open. It is expected in the noon
  // session, which was open at the time of the sale, 13:00.
  const part = { sale_id: lent, payment_method_id: card, amount: 9, received_at: at('19:00:00') };
  await SalePayment.createMany([part]);

  const end = new Error('The server ended');
  const upgrading = db.transaction(async () => {
    await upgradePayments();
    throw end;
  });
  await expect(upgrading).rejects.toBe(end);
  // The interrupted run must leave no payments behind, since otherwise the next run could add them
  // twice.
  expect(await SalePayment.count({ sale_id: sales.map(({ sale }) => sale) })).toBe(0);
  await Upgrade.destroy({ name: 'payments of sales' });
  // Three runs at once stand for servers that start together. Each sale must still get a single
  // payment.
  await Promise.all([migratePayments(), migratePayments(), migratePayments()]);

  const payments = await SalePayment.findAll({
    where: { sale_id: [...sales.map(({ sale }) => sale), lent] },
    order: { sale_id: 'asc' },
  });
  const paid = { payment_method_id: cash, amount: 99.5 };
  // `toMatchObject` requires arrays of equal length, so a duplicate payment, or one invented for
  // the unpaid sale, would fail here.
  expect(payments).toMatchObject([
    ...sales.map(({ sale, session }) => ({ ...paid, sale_id: sale, session_id: session })),
    { ...part, session_id: noon },
  ]);
  const { body } = await owner.get(`/api/pos-sales/${sales[1]?.sale}`);
  expect(body.data.payments).toMatchObject([{ ...paid, received_at: at('12:00:00'), is_counted: true }]);
});

const CYCLES = '/api/pos-cash/operational-cycles';

/** Closes the present cash cycle, if given, and opens the next one. */
async function nextCycle({ owner, terminal_id }: OpenShop, present?: number): Promise<number> {
  // The present cycle is closed before the next one is opened at the same terminal.
  if (present) await owner.post(`${CYCLES}/${present}/close`);
  return (await owner.post(`${CYCLES}/open`, { terminal_id })).body.data.cycle_id;
}

/** Sum of both fund balances of a cash cycle. */
async function moneyOf({ owner }: OpenShop, cycle: number): Promise<number> {
  const { body } = await owner.get(`/api/pos-cash/fund-balances?operational_cycle_id=${cycle}`);
  // Adds up all funds, so moving an amount from cash to card within one cycle does not change the
  // result.
  return body.data.reduce((sum: number, fund: { balance: number }) => sum + fund.balance, 0);
}

test('a sale stored by an earlier version stays in its cash cycle when it is changed after the cycle has ended', async () => {
  const shop = await anOpenShop();
  const first = await nextCycle(shop);
  const { sale_id } = (await shop.sell(shop.products[0] as number, 1)).body.data.sale;
  // A server of the earlier version on the same database still stores rows like these.
  await OperationalCycle.update({ first_session_id: null }, { cycle_id: first });
  // The payment now has no cycle of its own, and the cycle above no longer tells its first
  // session, so the server must work out where the sale belongs.
  await SalePayment.update({ counting_cycle_id: null }, { sale_id });

  await shop.sell(shop.products[0] as number, 1);
  expect(await moneyOf(shop, first)).toBe(2000);
  const second = await nextCycle(shop, first);
  // Changes the payment method when the second cycle is already open. The total of 2000, two sales
  // of 1000 each, must stay in the first one, and nothing may move to the second.
  await shop.owner.put(`/api/pos-sales/${sale_id}`, { payment_method_id: shop.card });
  expect([await moneyOf(shop, first), await moneyOf(shop, second)]).toEqual([2000, 0]);
});

// `before` lists payments made ahead of the first cycle, which belong to neither total. With equal
// amounts, as in the second case, the amount alone cannot tell which payment belongs to which
// cycle.
test.each([
  { instalments: 'one in each cash cycle', before: [], first: [10_000], second: [5000] },
  { instalments: 'several of the same amount', before: [], first: [5000, 5000], second: [5000] },
  {
    instalments: 'some before the first cash cycle',
    before: [3000, 2000],
    first: [4000],
    second: [2000, 4000],
  },
])('a debt paid in instalments, $instalments, counts after the update as before', async instalments => {
  const shop = await anOpenShop({ products: [{ price: 20_000, cost: 12_000 }] });
  const { owner, company_id, terminal_id, cash } = shop;
  // The debt is 20,000 and each case pays 15,000 at most, so the last instalment of 1000 is still
  // accepted.
  const { sale_id } = await shop.lend(shop.products[0] as number, 1);
  const pay = async (amounts: readonly number[]) => {
    for (const amount of amounts) {
      const payment = { terminal_id, payments: [{ payment_method_id: cash, amount }] };
      expect((await owner.post(`/api/pos-cash/sales/${sale_id}/settle`, payment)).status).toBe(200);
    }
  };
  await pay(instalments.before);
  // A new session separates the payments in `before` from the first cycle.
  await owner.post(`/api/pos-cash/sessions/${shop.session_id}/close`);
  await owner.post('/api/pos-cash/sessions/open', { terminal_id });
  const first = await nextCycle(shop);
  await pay(instalments.first);
  const second = await nextCycle(shop, first);
  await pay(instalments.second);

  const held = [await moneyOf(shop, first), await moneyOf(shop, second)];
  expect(held).toEqual([instalments.first, instalments.second].map(amounts => sumOf(amounts)));
  // Removes the three links between movements, payments, cycles and sessions, which the update
  // then has to restore from the remaining data.
  await CashFundMovement.update({ source_payment_id: null }, { company_id });
  await SalePayment.update({ counting_cycle_id: null }, { sale_id });
  await OperationalCycle.update({ first_session_id: null }, { company_id });
  await migrateRecords(new Set());
  await upgradePayments();

  await pay([1000]);
  // The new instalment belongs to the open cycle alone: in the first case 10,000 and 5000 become
  // 10,000 and 6000. A payment linked to the wrong cycle would shift these totals.
  expect([await moneyOf(shop, first), await moneyOf(shop, second)]).toEqual([held[0], (held[1] ?? 0) + 1000]);
});

/**
 * Declared after the test that uses it, which works because the test bodies run only when the
 * module has been loaded.
 */
const sumOf = (amounts: readonly number[]) => amounts.reduce((sum, amount) => sum + amount, 0);

test('cash movements have the cycle and payment references that the previous version reads', async () => {
  const shop = await anOpenShop();
  await shop.owner.post('/api/pos-cash/operational-cycles/open', { terminal_id: shop.terminal_id });
  await shop.sell(shop.products[0] as number, 1);
  // `COUNT` skips nulls: the first one counts the movements with a payment reference, the second
  // those whose payment was found by the left join. A difference of 0 means that no reference
  // leads nowhere.
  const held = await db.selectArrays(
    `SELECT operational_cycle_id, COUNT(source_payment_id) - COUNT(payments.sale_payment_id)
     FROM pos_cash_fund_movements AS movements JOIN pos_cash_funds AS funds ON funds.fund_id = movements.fund_id
     LEFT JOIN pos_sale_payments AS payments ON payments.sale_payment_id = source_payment_id
     WHERE movements.company_id = ? GROUP BY operational_cycle_id`,
    [shop.company_id],
  );
  // One row only, with a number as its cycle: a movement without a cycle would form a second group
  // with null.
  expect(held).toEqual([[expect.any(Number), 0]]);
});
