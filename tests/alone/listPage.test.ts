import { afterAll, beforeAll, expect, test } from 'vitest';
import { db } from '../../server/lib/database.ts';
import { Permission } from '../../server/model/access/permission.ts';
import { Role } from '../../server/model/access/role.ts';
import { RolePermission } from '../../server/model/access/rolePermission.ts';
import { Product } from '../../server/model/catalog/product.ts';
import { Supplier } from '../../server/model/catalog/supplier.ts';
import { findListPage, type ListQuery } from '../../server/services/listPage.ts';
import { rethrowAsHttpError } from '../../server/services/rethrowAsHttpError.ts';
import { createSchema } from '../support/schema.ts';

const listSuppliers = ({ page, limit, search, sortBy, sortOrder, ...filters }: ListQuery) =>
  findListPage(
    Supplier,
    { page, limit, search, sortBy, sortOrder },
    { filters, searched: ['name', 'phone'] },
  );

beforeAll(async () => {
  await createSchema();
  await Supplier.createMany(
    Array.from({ length: 25 }, (_, index) => ({
      company_id: index < 3 ? 1 : 2,
      name: `Supplier ${String.fromCharCode(65 + index)}`,
      phone: index % 2 ? '300' : null,
      address: `Calle ${index % 7}`,
    })),
  );
});
afterAll(() => db.close());

const letters = async (query: ListQuery) =>
  (await listSuppliers(query)).data.map(({ name }) => name.at(-1)).join('');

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
    const { data, pagination } = await listSuppliers(asked);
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

test.each([
  { asked: { limit: 3 }, found: 'YXW' },
  { asked: { limit: 3, sortBy: 'name', sortOrder: 'asc' }, found: 'ABC' },
  { asked: { limit: 3, sortBy: 'name', sortOrder: 'up' }, found: 'YXW' },
  { asked: { limit: 3, sortBy: 'no column' }, found: 'YXW' },
  { asked: { limit: 3, sortBy: 'phone', sortOrder: 'asc' }, found: 'ACE' },
  // Long texts cannot be sorted by, as that would take too long.
  { asked: { limit: 3, sortBy: 'address' }, found: 'YXW' },
  { asked: { search: 'R C' }, found: 'C' },
  { asked: { search: 'sup%b' }, found: 'B' },
  { asked: { search: 'nobody' }, found: '' },
  { asked: { company_id: 1, phone: '' }, found: 'CBA' },
  { asked: { company_id: 1, search: '300' }, found: 'B' },
  { asked: { name: ['Supplier A', 'Supplier D'] }, found: 'DA' },
])('a list asked for $asked finds "$found"', async ({ asked, found }) => {
  expect(await letters(asked)).toBe(found);
});

test.each(['colour', 'or', 'company.name'])('a filter cannot reach "%s"', async name => {
  await expect(listSuppliers({ [name]: 'x' })).rejects.toThrow(`Supplier has no column "${name}"`);
});

test('a query filters by no column that its list does not allow', async () => {
  const { pagination } = await findListPage(Supplier, { company_id: 1, colour: 'x' });
  expect(pagination.totalItems).toBe(25);
});

test('a role with several permissions is counted once and lists all of them', async () => {
  const { role_id } = await Role.create({ name: 'stock clerk' });
  const permissions = await Permission.findAll({ limit: 3 });
  await RolePermission.createMany(permissions.map(({ permission_id }) => ({ role_id, permission_id })));

  const choice = { searched: ['name'], include: { permissions: true } } as const;
  const { data, pagination } = await findListPage(Role, { search: 'clerk' }, choice);
  expect(pagination.totalItems).toBe(1);
  expect(data[0]?.permissions.map(({ name }) => name).sort()).toEqual(permissions.map(p => p.name).sort());
});

test('values that cannot be stored are refused with the reasons', async () => {
  const bread = { company_id: 1, name: 'Pan', sku: 'P-1' };
  await Product.create(bread);
  const other = await Product.create({ ...bread, sku: 'P-2' });
  const clash = { status: 400, message: "A record with this sku already exists (sku: 'P-1')" };
  await expect(Product.create(bread).catch(rethrowAsHttpError)).rejects.toMatchObject(clash);
  await expect(other.save({ sku: 'P-1' }).catch(rethrowAsHttpError)).rejects.toMatchObject(clash);
  await expect(
    Supplier.create({ company_id: 1, name: '', email: 'nowhere' }).catch(rethrowAsHttpError),
  ).rejects.toMatchObject({
    status: 400,
    message: expect.stringMatching(/^Validation failed: name .+, name .+, email .+/),
  });
});
