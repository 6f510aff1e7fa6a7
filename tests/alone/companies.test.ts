/*
 * Drives the company endpoints through HTTP sessions and then checks in the database, through the
 * models, what has really been stored or removed. Two owners are created while the module loads:
 * the company of the first runs the server, that of the second is an ordinary shop, and the tests
 * compare what each of them may do. The profile of the second shop is changed step by step and
 * later tests see the result, so tests that need a known state create owners or companies of their
 * own. Most deletions follow one path: a refusal while the company is active and has data, then
 * deactivation, then another attempt.
 */
import { existsSync, writeFileSync } from 'node:fs';
import { join } from 'node:path';
import { expect, test, vi } from 'vitest';
import { db } from '../../server/lib/database.ts';
import { runAsCaller } from '../../server/lib/fairSemaphore.ts';
import type { AnyModel } from '../../server/lib/model/model.ts';
import { Company } from '../../server/model/access/company.ts';
import { Role } from '../../server/model/access/role.ts';
import { User, withHashingSlot } from '../../server/model/access/user.ts';
import { UserRole } from '../../server/model/access/userRole.ts';
import { CashFundMovement } from '../../server/model/cash/cashFundMovement.ts';
import { Inventory } from '../../server/model/catalog/inventory.ts';
import { Location } from '../../server/model/catalog/location.ts';
import { Product } from '../../server/model/catalog/product.ts';
import * as modelRegistry from '../../server/model/index.ts';
import { DianDocument } from '../../server/model/invoicing/dianDocument.ts';
import { Log } from '../../server/model/log.ts';
import { PosSaleItem } from '../../server/model/sales/posSaleItem.ts';
import { Setting } from '../../server/model/setting.ts';
import { deleteCompanyRows } from '../../server/services/deletedRecords.ts';
import { ensureUploadsDir, getUploadsDir } from '../../server/utils/pathUtils.ts';
import { findTableScans } from '../support/findTableScans.ts';
import { aColleague, anOwner, type Person, signIn } from '../support/server.ts';
import { anOpenShop } from '../support/shop.ts';

/** Owner of the first registered company, who administers the server. */
const serverOwner = await anOwner();
/**
 * Has to be awaited after `serverOwner`. If both registered in parallel or in the other order,
 * this shop could become the company that runs the server, and the refusals expected below would
 * be granted.
 */
const owner = await anOwner();
const own = `/api/companies/${owner.user.company_id}`;

/**
 * Expected shape of an error answer, compared by `toMatchObject`, so further fields of the
 * response do not matter.
 */
const refused = (status: number, message: string) => ({ status, body: { success: false, message } });
/**
 * Taken from the registry, so a newly registered model with a `company_id` is counted after a
 * deletion without a change here. Models without that column are not in this list and need a check
 * of their own.
 */
const ownTables = Object.values<AnyModel>(modelRegistry).filter(
  ({ definition }) => definition.columns.company_id,
);
/**
 * Counts reported for a company without business data. Some tests compare them by `toEqual`, so a
 * counter added to the answer must be added here too.
 */
const NOTHING = { users: 0, products: 0, pos_sales: 0, pos_registers: 0, locations: 0 };

test('every user of a company can read its profile, without the credentials', async () => {
  const credentials = { dian_api_key: 'secret-key', software_pin: '12345', technical_key: 'fc8eac42' };
  // Stored first, so that their absence from the answer shows that they are left out, not merely
  // unset.
  await Company.update(credentials, { company_id: owner.user.company_id });
  const cashier = await aColleague(owner, 'cashier');
  for (const path of ['/api/companies/current', own]) {
    const { status, body } = await cashier.get(path);
    expect(status).toBe(200);
    expect(body.data).toMatchObject({ company_id: owner.user.company_id, currency: 'COP', is_active: true });
    // Looks for the property itself: a credential returned as null would fail as well.
    for (const name of Object.keys(credentials)) expect(body.data).not.toHaveProperty(name);
  }
});

// Even the owner of the server, who may list and delete other companies, gets the same 404 for an
// existing one as for an id that is no number.
test.each(['get', 'put'] as const)('another company is not found by a %s request', async method => {
  const missing = refused(404, 'Company not found');
  expect(await serverOwner[method](own)).toMatchObject(missing);
  expect(await serverOwner[method]('/api/companies/abc')).toMatchObject(missing);
});

// The cases run in order on one company and build on each other. The fifth expects the phone '300'
// from the fourth, which shows that omitted fields are kept, and the seventh takes the currency
// from USD back to COP. In the last case the request succeeds, but `is_active` stays true.
test.each([
  { change: { name: ' Panadería ' }, stored: { name: 'Panadería' } },
  { change: { email: 'Hola@Shop.co' }, stored: { email: 'Hola@Shop.co' } },
  { change: { email: '' }, stored: { email: null } },
  { change: { phone: ' 300 ', address: null }, stored: { phone: '300', address: null } },
  { change: { logo_url: '/uploads/logo.png' }, stored: { logo_url: '/uploads/logo.png', phone: '300' } },
  { change: { currency: 'USD', timezone: 'UTC' }, stored: { currency: 'USD', timezone: 'UTC' } },
  { change: { currency: '', timezone: null }, stored: { currency: 'COP', timezone: 'America/Bogota' } },
  { change: { is_active: false, dian_api_key: 'x' }, stored: { is_active: true } },
])('a profile changed to $change holds $stored', async ({ change, stored }) => {
  const { status, body } = await owner.put(own, change);
  expect(status).toBe(200);
  expect(body.data).toMatchObject(stored);
});

const NOT_STORED = 'Database validation error';
test.each([
  { change: { email: 'a@b' }, status: 400, message: 'Invalid email format' },
  { change: { logo_url: 'logo.png' }, status: 400, message: NOT_STORED },
  { change: { name: null }, status: 400, message: NOT_STORED },
  { change: { name: { es: 'Tienda' } }, status: 400, message: NOT_STORED },
])('a profile with $change is refused', async ({ change, status, message }) => {
  const { body: before } = await owner.get(own);
  // Each request also carries a valid phone. If the update were applied in part, '999' would
  // appear in the second reading and differ from `before`.
  expect(await owner.put(own, { phone: '999', ...change })).toMatchObject(refused(status, message));
  expect((await owner.get(own)).body).toEqual(before);
});

test('the settings take over changes of the profile, and keep their other values', async () => {
  const { user, get, put } = await anOwner();
  const path = `/api/companies/${user.company_id}`;
  const settings = async () => {
    const { body } = await get(`/api/settings?company_id=${user.company_id}`);
    const rows: { setting_key: string; setting_value: string }[] = body.data.settings;
    return Object.fromEntries(rows.map(row => [row.setting_key, row.setting_value]));
  };
  await put(path, { name: 'Doña Rosa', logo_url: '/uploads/rosa.png', currency: 'USD' });
  // Locale and number of decimals follow from the currency: USD brings en-US and 2 digits, COP
  // further below es-CO and 0.
  const dollars = { currency: 'USD', currency_locale: 'en-US', currency_fraction_digits: '2' };
  expect(await settings()).toMatchObject({
    organization_name: 'Doña Rosa',
    logo_url: '/uploads/rosa.png',
    ...dollars,
  });
  await put(path, { logo_url: '' });
  // Removing the logo empties its setting, while the name and the currency values from the first
  // change must survive a request that does not mention them.
  expect(await settings()).toMatchObject({ organization_name: 'Doña Rosa', logo_url: '', ...dollars });
  await put(path, { currency: 'COP' });
  expect(await settings()).toMatchObject({ currency_locale: 'es-CO', currency_fraction_digits: '0' });
});

test('the log tells what was changed in the profile, and no credential', async () => {
  const { user, put } = await anOwner();
  // Sends a credential along with an ordinary field. The description is compared as a whole
  // string, so even the mere name of the credential in it would fail the test.
  await put(`/api/companies/${user.company_id}`, { phone: '300', software_pin: '12345' });
  const row = await Log.findOne({ where: { entity_type: 'company', entity_id: user.company_id } });
  expect(row).toMatchObject({ action: 'update', user_id: user.user_id, description: '{"phone":"300"}' });
});

test('the owner of the server sees every company, other administrators only their own', async () => {
  const { body: all } = await serverOwner.get('/api/companies');
  expect(all.data).toHaveLength(await Company.count());
  // The company that registered first is expected at the end of the list.
  expect(all.data.at(-1).company_id).toBe(serverOwner.user.company_id);
  const { body: few } = await owner.get('/api/companies');
  // Compared by `toEqual`, so an additional field in the list would fail. The email is null
  // because an earlier profile case has emptied it.
  expect(few.data).toEqual([
    {
      company_id: owner.user.company_id,
      name: expect.any(String),
      email: null,
      is_active: true,
      created_at: expect.any(String),
    },
  ]);
});

test('users of a deactivated company have no access until it is reactivated', async () => {
  const { user, email, password, get } = await anOwner();
  const path = `/api/companies/${user.company_id}`;
  const { body } = await serverOwner.post(`${path}/deactivate`);
  expect(body).toMatchObject({ message: 'Company deactivated successfully', data: { is_active: false } });
  // Uses the session from before the deactivation, so the company's state has to be checked with
  // the request and not only at sign-in.
  expect(await get(path)).toMatchObject(refused(403, 'Company is inactive'));
  expect((await serverOwner.post(`${path}/reactivate`)).body.message).toBe(
    'Company reactivated successfully',
  );
  await signIn(email, password);
});

test.each([
  { method: 'post', action: '/deactivate', word: 'deactivate' },
  { method: 'delete', action: '', word: 'delete' },
] as const)('an administrator of a shop cannot $word any company', async ({ method, action, word }) => {
  const path = (id: unknown) => `/api/companies/${id}${action}`;
  const ownRefusal = `You cannot ${word} the company currently assigned to your session`;
  const { company_id } = owner.user;

  // The order of the checks shows in the answers: the own company and an unusable id give 400
  // before any right is examined. An existing foreign company and an unknown id both give 403, so
  // a shop cannot tell them apart; the owner of the server gets 404 for the unknown one.
  expect(await owner[method](path(company_id))).toMatchObject(refused(400, ownRefusal));
  expect(await owner[method](path('abc'))).toMatchObject(refused(400, 'Invalid company id'));
  expect(await owner[method](path(serverOwner.user.company_id))).toMatchObject(refused(403, 'Forbidden'));
  expect(await owner[method](path(99_999))).toMatchObject(refused(403, 'Forbidden'));
  expect(await serverOwner[method](path(99_999))).toMatchObject(refused(404, 'Company not found'));
});

test('a "maestro" of the company that runs the server cannot administer companies', async () => {
  // The role is created in the very company that runs the server, so belonging to that company and
  // having this role name are together not enough.
  await Role.create({ name: 'maestro', company_id: serverOwner.user.company_id });
  const { get, post } = await aColleague(serverOwner, 'maestro');
  expect(await get('/api/companies')).toMatchObject(refused(403, 'Forbidden'));
  expect(await post(`${own}/deactivate`)).toMatchObject(refused(403, 'Forbidden'));
});

test('a "superadmin" of any company sees all companies, but cannot delete the one that runs the server', async () => {
  const { role_id } = await Role.create({ name: 'superadmin' });
  const { user, email, password } = await aColleague(owner, 'cashier');
  await UserRole.create({ user_id: user.user_id, role_id });
  // Signs in only after the role was assigned, so that the session is created with it.
  const superadmin = await signIn(email, password);
  expect((await superadmin.get('/api/companies')).body.data).toHaveLength(await Company.count());
  const path = `/api/companies/${serverOwner.user.company_id}`;
  expect(await superadmin.delete(path)).toMatchObject(refused(403, 'Forbidden'));
});

test('a company is deleted with its settings, unless it has business data', async () => {
  const { company_id } = await Company.create({ name: 'Closed' });
  const path = `/api/companies/${company_id}`;
  // A setting is not business data but a location is, so the refusal below reports one location
  // and nothing else.
  await Setting.create({ company_id, setting_key: 'language', setting_value: 'es' });
  const location = await Location.create({ company_id, name: 'Shop' });
  expect(await serverOwner.delete(path)).toMatchObject({
    status: 409,
    body: {
      message: 'Company has related business data and cannot be deleted automatically',
      data: { counts: { ...NOTHING, locations: 1 } },
    },
  });
  // The refused attempt must not have removed the settings before it came upon the location.
  expect(await Setting.count({ company_id })).toBe(1);

  await location.destroy();
  const { status, body } = await serverOwner.delete(path);
  expect({ status, data: body.data }).toEqual({ status: 200, data: { company_id, counts: NOTHING } });
  expect([await Setting.count({ company_id }), await Company.count({ company_id })]).toEqual([0, 0]);
});

test('a deactivated company is deleted with all its records if it has no sales, on a phone also with sales', async () => {
  const stranger = await anOpenShop({ products: [{ name: 'Arroz' }] });
  const shop = await anOpenShop();
  await shop.sell(shop.products[0] as number, 1);
  for (const { company_id, products } of [stranger, shop]) {
    const path = `/api/companies/${company_id}`;
    // Both shops have products, so neither can be deleted while it is active, whether it has sales
    // or not.
    expect((await serverOwner.delete(path)).status).toBe(409);
    expect((await serverOwner.post(`${path}/deactivate`)).status).toBe(200);
    // `stranger` has sold nothing and can be deleted with either kind of database. `shop` has a
    // sale, so its deletion succeeds only if the tests run with the phone database; otherwise it
    // gets 409 and keeps its records.
    const goes = company_id === stranger.company_id || process.env.TEST_DATABASE === 'phone';
    expect((await serverOwner.delete(path)).status).toBe(goes ? 200 : 409);
    const left = await Promise.all(ownTables.map(model => model.count({ company_id })));
    expect(left.some(count => count > 0)).toBe(!goes);
    // Searched by product, independently of `company_id`. If the shop is kept, its only product
    // still has one stock row and one sold item.
    expect(await Inventory.count({ product_id: products })).toBe(goes ? 0 : 1);
    expect(await PosSaleItem.count({ product_id: products })).toBe(goes ? 0 : 1);
  }
});

test('deleting an otherwise empty company also deletes its last administrator and its roles', async () => {
  const last = await anOwner();
  const { company_id, user_id } = last.user;
  const path = `/api/companies/${company_id}`;
  const cashier = await aColleague(last, 'cashier');
  const refusal = await serverOwner.delete(path);
  // The owner counts as a user here too, hence 2. Once the cashier is deleted, the remaining
  // administrator no longer prevents the deletion, and the answer reports 0 users.
  expect([refusal.status, refusal.body.data.counts]).toEqual([409, { ...NOTHING, users: 2 }]);
  await last.delete(`/api/users/${cashier.user.user_id}`);
  const { status, body } = await serverOwner.delete(path);
  expect([status, body.data]).toEqual([200, { company_id, counts: NOTHING }]);
  expect([await User.count({ user_id }), await Role.count({ company_id })]).toEqual([0, 0]);
});

test('deleting a company takes no role from the users of other companies', async () => {
  const trial = await anOwner();
  const shop = await anOwner();
  const barista = { name: 'barista', permissions: ['clients.read', 'profile.read'] };
  const shared = (await trial.post('/api/roles', barista)).body.data;
  const own = (await shop.post('/api/roles', barista)).body.data;
  const { user, email, password } = await aColleague(shop, 'barista');
  // State after an update from a version in which companies shared their roles.
  await Role.update({ stands_for: shared.role_id }, { role_id: own.role_id });
  // The barista now holds the role of the trial company, and the shop's own role refers to it by
  // `stands_for`. After the trial company is deleted, the user must still have the rights and the
  // role name.
  await UserRole.update({ role_id: shared.role_id }, { user_id: user.user_id });
  const { get } = await signIn(email, password);
  expect((await get('/api/clients')).status).toBe(200);

  expect((await serverOwner.delete(`/api/companies/${trial.user.company_id}`)).status).toBe(200);
  // Repeats the request with the same session, so the rights must outlast the deletion without a
  // new sign-in.
  expect((await get('/api/clients')).status).toBe(200);
  expect((await shop.get(`/api/users/${user.user_id}`)).body.data.role).toBe('barista');
});

test.each([
  {
    what: 'a sent invoice',
    // An invoice submitted in the production environment prevents the deletion with every
    // database, so the flag does not depend on the environment.
    store: (company_id: number) =>
      DianDocument.create({
        company_id,
        environment: 'PRODUCTION',
        is_submitted: true,
        submission_key: crypto.randomUUID(),
        payload: {},
      }),
    isAlwaysKept: true,
  },
  {
    what: 'money in a fund',
    // The row belongs to the company through `company_id` alone; the other ids are simply 1. With
    // the phone database such a movement only prevents the deletion until the company is
    // deactivated.
    store: (company_id: number) =>
      CashFundMovement.create({
        company_id,
        fund_id: 1,
        category_id: 1,
        payment_method_id: 1,
        movement_type: 'IN',
        amount: 1000,
      }),
    isAlwaysKept: process.env.TEST_DATABASE !== 'phone',
  },
])(
  'a company whose only record is $what cannot be deleted, even when deactivated',
  async ({ store, isAlwaysKept }) => {
    // Created through the model instead of a registration, so there is no user or other record
    // that could cause the refusal.
    const { company_id } = await Company.create({ name: 'Quiet' });
    const path = `/api/companies/${company_id}`;
    await store(company_id);
    expect((await serverOwner.delete(path)).status).toBe(409);
    await serverOwner.post(`${path}/deactivate`);
    expect((await serverOwner.delete(path)).status).toBe(isAlwaysKept ? 409 : 200);
  },
);

test('deleting a company deletes its rows in every table, and finds them by an index', async () => {
  const { company_id } = await Company.create({ name: 'Full' });
  const models = Object.values<AnyModel>(modelRegistry);
  // Holds one row for each model. The company is entered beforehand, so that references to it end
  // there, and with `isOwn` false, so that its own row is not part of the check below.
  const rows = new Map<AnyModel, { key: number; isOwn: boolean }>([
    [Company, { key: company_id, isOwn: false }],
  ]);
  const samples: Record<string, unknown> = {
    json: ['a'],
    dateTime: '2026-01-01 00:00:00',
    date: '2026-01-01',
  };

  /** Stores a row with all required columns, and first the rows that it refers to. */
  async function fill(model: AnyModel): Promise<number> {
    // A model that is referred to several times gets a single row. As a row is entered only after
    // it was stored, the required references must not form a circle.
    const known = rows.get(model);
    if (known) return known.key;
    const given: Record<string, unknown> = {};
    let isOwn = false;
    for (const [name, { type, details }] of Object.entries(model.definition.columns)) {
      // Columns that may be null, have a default or hold the usual timestamps are left to the
      // model. `company_id` is filled in even where it is optional, since otherwise the row would
      // not belong to the company.
      const isAsked =
        !details.isNullable && details.default === undefined && !/^(cre|upd)ated_at$/.test(name);
      if (!isAsked && name !== 'company_id') continue;
      // A column refers to a model either by its declared reference or by bearing the name of that
      // model's key, as `company_id` does for the company.
      const named = models.find(
        ({ key, name: called }) => called === details.reference?.model || key === name,
      );
      // A row that refers to no other one belongs to no company and may outlive the deletion.
      if (named) isOwn = true;
      if (named) given[name] = await fill(named);
      else if (type.kind === 'enumeration') given[name] = type.words[0];
      else
        given[name] = samples[type.kind] ?? (/text/i.test(type.kind) ? crypto.randomUUID().slice(0, 8) : 1);
    }
    const key = (await model.create(given))[model.key];
    rows.set(model, { key, isOwn });
    return key;
  }
  for (const model of models) await fill(model);

  // Spied on only after the tables are filled, so that just the statements of the deletion are
  // recorded. They are copied before the spy is restored, because restoring can clear them.
  const statements = vi.spyOn(db, 'run');
  await deleteCompanyRows(company_id);
  const run = [...statements.mock.calls];
  statements.mockRestore();
  const left = [];
  // Searches by key, which also finds leftovers in tables that are tied to the company only
  // through another row.
  for (const [model, { key, isOwn }] of rows)
    if (isOwn && (await model.findByKey(key))) left.push(model.name);
  expect(left).toEqual([]);

  if (db.dialect === 'sqlite') expect(await findTableScans(run.map(([sql]) => sql))).toEqual([]);
});

test('deleting a company deletes its pictures, except those that other companies show', async () => {
  const [trial, shop] = [await anOwner(), await anOwner()];
  // Builds an upload with a tiny file under the given field name. Form fields hold text, so the
  // other values are converted to strings.
  const picture = (name: string, more = {}) => {
    const form = new FormData();
    form.append(name, new File(['x'], 'x.png', { type: 'image/png' }));
    for (const [field, value] of Object.entries(more)) form.append(field, String(value));
    return form;
  };
  const checklist = { title: 'Cierre', fields: [{ id: 'photo', label: 'Foto', type: 'image' }] };
  const fillIn = async (owner: Person, answers: object) => {
    const { checklist_template_id } = (await owner.post('/api/checklist-templates', checklist)).body.data;
    const form = picture('image_photo', { checklist_template_id, answers: JSON.stringify(answers) });
    return (await owner.post('/api/checklist-submissions', form)).body.data.answers.photo;
  };
  const ofShop = await fillIn(shop, {});
  // The trial company's answers also name the photo of the other shop and the path
  // `/uploads/checklists/..`, which is the uploads folder itself. Deleting every path found in the
  // answers would remove files of others.
  const ofTrial = [
    `/uploads/${(await trial.post('/api/files', picture('logo'))).body.data.file_url}`,
    await fillIn(trial, { other: ofShop, up: '/uploads/checklists/..' }),
  ];
  const image = '/uploads/products/shared.png';
  for (const { user } of [trial, shop])
    await Product.create({ company_id: user.company_id, name: 'Pan', image });
  ensureUploadsDir('products');
  writeFileSync(join(getUploadsDir(), 'products', 'shared.png'), 'x');

  // Order of the results: logo and photo of the trial company, photo of the shop, picture shown by
  // products of both. Before the deletion all four exist, afterwards only the last two.
  const areThere = () =>
    [...ofTrial, ofShop, image].map(path => existsSync(join(getUploadsDir(), path.replace('/uploads/', ''))));
  const path = `/api/companies/${trial.user.company_id}`;
  expect((await serverOwner.delete(path)).status).toBe(409);
  expect(areThere()).toEqual([true, true, true, true]);
  await serverOwner.post(`${path}/deactivate`);
  expect((await serverOwner.delete(path)).status).toBe(200);
  expect(areThere()).toEqual([false, false, true, true]);
});

test('a user who is added to a company during its deletion is not stored', async () => {
  const trial = await anOwner();
  const late = { username: 'late', email: 'late@shop.co', full_name: 'Late', password: 'secret-1' };
  // Occupies all hashing slots, so that the new user's password is hashed after the deletion.
  const { promise: isGone, resolve: letIn } = Promise.withResolvers<void>();
  // The calls are not awaited, since each keeps its slot until `letIn` is called. They run as
  // three different callers.
  for (const other of ['one', 'two', 'three']) runAsCaller(other, () => withHashingSlot(() => isGone));
  const adding = trial.post('/api/users', late);
  // A later request that was answered shows that the first one has reached the hashing queue.
  expect((await trial.post('/api/users', {})).status).toBe(400);
  // The waiting user is not stored yet, so the company has only its owner and can be deleted
  // without being deactivated.
  expect((await serverOwner.delete(`/api/companies/${trial.user.company_id}`)).status).toBe(200);
  letIn();
  // Which error is returned is left open; what counts is that no user was created and no row
  // remains.
  expect((await adding).status).not.toBe(201);
  expect(await User.count({ email: late.email })).toBe(0);
});
