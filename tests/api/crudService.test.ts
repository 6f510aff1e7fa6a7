/*
 * Calls the services for stored records directly, without requests, on a schema that is created
 * for these tests. The lists all read the same 25 suppliers, which no test adds to or changes, so
 * their counts and letters can be exact. Tests that write use roles and products instead. They
 * cover paging, sorting, searching and filtering, then changes, deletions and the refusal of
 * invalid values.
 */
import { afterAll, beforeAll, expect, test } from 'vitest';
import { db } from '../../server/lib/database.ts';
import { Permission } from '../../server/model/access/permission.ts';
import { Role } from '../../server/model/access/role.ts';
import { RolePermission } from '../../server/model/access/rolePermission.ts';
import { Supplier } from '../../server/model/catalog/supplier.ts';
import type { ListQuery } from '../../server/services/crudService.ts';
import {
  createProductCrudService,
  createRoleCrudService,
  createSupplierCrudService,
} from '../../server/services/crudServiceFactory.ts';
import { createSchema } from '../support/schema.ts';

const suppliers = createSupplierCrudService();
const roles = createRoleCrudService();
const products = createProductCrudService();

beforeAll(async () => {
  await createSchema();
  // The names run from Supplier A to Supplier Y. A, B and C belong to company 1, and every second
  // one, beginning with B, has a phone.
  await Supplier.createMany(
    Array.from({ length: 25 }, (_, index) => ({
      company_id: index < 3 ? 1 : 2,
      name: `Supplier ${String.fromCharCode(65 + index)}`,
      phone: index % 2 ? '300' : null,
    })),
  );
});
afterAll(() => db.close());

/**
 * Shortens a list to the last letters of its names, so that rows and order can be compared in one
 * word.
 */
const letters = async (query: ListQuery) =>
  (await suppliers.list(query)).data.map(({ name }) => name.at(-1)).join('');

// Values arrive as text from a query. "2abc" is read as 2, "abc" gives the usual 10 rows, a page
// of −3 becomes 1, and a limit is held between 1 and 100. Page 9 lies beyond the end and stays 9,
// without rows but with a previous page.
test.each([
  { asked: {}, page: 1, size: 10, rows: 10, next: true, previous: false },
  { asked: { page: '3' }, page: 3, size: 10, rows: 5, next: false, previous: true },
  { asked: { page: '2abc', limit: 'abc' }, page: 2, size: 10, rows: 10, next: true, previous: true },
  { asked: { page: '-3', limit: '0' }, page: 1, size: 1, rows: 1, next: true, previous: false },
  { asked: { page: '', limit: '500' }, page: 1, size: 100, rows: 25, next: false, previous: false },
  { asked: { page: '9' }, page: 9, size: 10, rows: 0, next: false, previous: true },
])(
  'of 25 suppliers, $asked lists $rows on page $page',
  async ({ asked, page, size, rows, next, previous }) => {
    const { data, pagination } = await suppliers.list(asked);
    expect(data).toHaveLength(rows);
    expect(pagination).toEqual({
      currentPage: page,
      totalPages: Math.ceil(25 / size),
      totalItems: 25,
      itemsPerPage: size,
      hasNextPage: next,
      hasPrevPage: previous,
    });
  },
);

// Without a valid column or direction, the newest come first. An ascending sort by phone puts the
// missing ones first: A, C, E. The search ignores case, also looks at the phone, and lets % stand
// for any text. An empty filter is ignored, and a list of values finds each of them.
test.each([
  { asked: { limit: 3 }, found: 'YXW' },
  { asked: { limit: 3, sortBy: 'name', sortOrder: 'asc' }, found: 'ABC' },
  { asked: { limit: 3, sortBy: 'name', sortOrder: 'up' }, found: 'YXW' },
  { asked: { limit: 3, sortBy: 'no column' }, found: 'YXW' },
  { asked: { limit: 3, sortBy: 'phone', sortOrder: 'asc' }, found: 'ACE' },
  { asked: { search: 'R C' }, found: 'C' },
  { asked: { search: 'sup%b' }, found: 'B' },
  { asked: { search: 'nobody' }, found: '' },
  { asked: { company_id: 1, phone: '' }, found: 'CBA' },
  { asked: { company_id: 1, search: '300' }, found: 'B' },
  { asked: { name: ['Supplier A', 'Supplier D'] }, found: 'DA' },
])('a list asked for $asked finds "$found"', async ({ asked, found }) => {
  expect(await letters(asked)).toBe(found);
});

// Unlike an unknown column for sorting, which is ignored, an unknown filter is an error. Ignoring
// it would silently return too many rows.
test.each(['colour', 'or', 'company.name'])('a filter cannot reach "%s"', async name => {
  await expect(suppliers.list({ [name]: 'x' })).rejects.toThrow(`Supplier has no column "${name}"`);
});

test('a role counts once, however many permissions it has, and carries them all', async () => {
  const { role_id } = await roles.create({ name: 'stock clerk' });
  const permissions = await Permission.findAll({ limit: 3 });
  await RolePermission.createMany(permissions.map(({ permission_id }) => ({ role_id, permission_id })));

  const { data, pagination } = await roles.list({ search: 'clerk' });
  // Joining a role to three permissions gives three rows, which must neither raise the count nor
  // repeat the role.
  expect(pagination.totalItems).toBe(1);
  // Both sides are sorted, as the order of the permissions does not matter.
  expect(data[0]?.permissions.map(({ name }) => name).sort()).toEqual(permissions.map(p => p.name).sort());
});

test('a change answers the row as it is afterwards, and what is missing stays missing', async () => {
  const { role_id } = await roles.create({ name: 'driver', description: 'Brings it' });
  // A null empties the column, while the name, which is not mentioned, stays.
  expect(await roles.update(role_id, { description: null })).toMatchObject({
    name: 'driver',
    description: null,
  });
  // A change without any values is no error and answers the row as it is.
  expect(await roles.update(role_id, {})).toMatchObject({ name: 'driver' });
  expect(await roles.update(9999, { name: 'nobody' })).toBeUndefined();

  // Counted before and after, because a deletion without an id must not lose its condition and
  // empty the table.
  const before = await Role.count();
  expect([await roles.delete(9999), await roles.delete(undefined)]).toEqual([false, false]);
  expect(await Role.count()).toBe(before);
  expect(await roles.delete(role_id)).toBe(true);
  expect(await roles.getById(role_id)).toBeUndefined();
});

test('values that cannot be stored are refused with the reasons', async () => {
  const bread = { company_id: 1, name: 'Pan', sku: 'P-1' };
  await products.create(bread);
  const other = await products.create({ ...bread, sku: 'P-2' });
  // The message names the column and the value that clash. A change has to give the same one as a
  // creation.
  const clash = { status: 400, message: "A record with this sku already exists (sku: 'P-1')" };
  await expect(products.create(bread)).rejects.toMatchObject(clash);
  await expect(products.update(other.product_id, { sku: 'P-1' })).rejects.toMatchObject(clash);
  // The empty name breaks two rules and the address one. All three reasons come together in one
  // message, not just the first.
  await expect(suppliers.create({ company_id: 1, name: '', email: 'nowhere' })).rejects.toMatchObject({
    status: 400,
    message: expect.stringMatching(/^Validation failed: name .+, name .+, email .+/),
  });
});
