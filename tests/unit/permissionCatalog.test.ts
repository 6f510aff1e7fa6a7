import { expect, test } from 'vitest';
import {
  type ActionOf,
  flattenPermissionDefinitions,
  getRoleDefaultPermissionNames,
  splitPermissionName,
} from '../../server/utils/permissionCatalog.ts';

test('each of the 116 permissions has a name of its own, which splits into its resource and action', () => {
  const definitions = flattenPermissionDefinitions();
  expect(new Set(definitions.map(({ name }) => name)).size).toBe(116);
  for (const { name, resource, action } of definitions) {
    expect(splitPermissionName(` ${name} `)).toEqual({ resource, action });
  }
  expect(splitPermissionName('dashboard')).toEqual({ resource: 'dashboard', action: '' });
});

test.each([
  [' Cashier ', 34],
  ['MAESTRO', 116],
  ['manager', 0],
])('the role "%s" starts with %d permissions', (role, count) => {
  expect(getRoleDefaultPermissionNames(role)).toHaveLength(count);
});

test('a cashier adjusts stock but moves none', () => {
  const names = getRoleDefaultPermissionNames('cashier');
  expect(names).toContain('stockMovementAdjustment.create');
  expect(names).not.toContain('stockMovement.create');
});

test('a permission that does not exist is a type error', () => {
  const convert: ActionOf<'quotations'> = 'convert';
  // @ts-expect-error There is no permission to convert clients.
  const impossible: ActionOf<'clients'> = convert;
  expect(impossible).toBe(convert);
});
