/*
 * Checks which screen a user lands on after signing in and which screens the menu lists, both
 * derived from roles and read permissions.
 */
import { expect, test } from 'vitest';
import { getFirstAccessiblePath, menuOf } from '../../client/app/menu.ts';
import { checkUserPermission } from '../../client/shell/session/permissions.ts';
import type { SignedInUser } from '../../client/shell/session/session.ts';

/**
 * Without permissions, or with `undefined`, the user gets an empty set.
 */
const aUser = (roles: SignedInUser['roles'], permissions: SignedInUser['permissions'] = {}) =>
  ({ user_id: 1, full_name: 'Rosa', roles, permissions }) as SignedInUser;
const EVERYTHING = { posTerminals: ['read'], products: ['read'], stockMovement: ['read'], reports: ['read'] };

// Both administrator roles need no permissions, and a role may be a name or an object. A cashier
// who may only read products has no start screen, because the cashier menu leaves that screen out.
test.each([
  [['Admin'], {}, '/dashboard'],
  [[{ role_name: 'MAESTRO' }], {}, '/dashboard'],
  [['cashier'], EVERYTHING, '/pos-terminals'],
  [['seller'], { products: ['read'] }, '/products'],
  [['cashier'], { products: ['read'] }, undefined],
  [['seller'], { profile: ['read'] }, undefined],
  [[], undefined, undefined],
])('a user with the roles %j and the rights %j starts at %s', (roles, permissions, path) => {
  expect(getFirstAccessiblePath(aUser(roles, permissions))).toBe(path);
});

test('the menu lists the screens that the user may read, and for cashiers only some of them', () => {
  const pathsOf = (user: SignedInUser) => menuOf(user).map(group => group.map(({ path }) => path));
  // The permission for products opens two screens, so four permissions give five paths.
  expect(pathsOf(aUser(['seller'], EVERYTHING))).toEqual([
    ['/pos-terminals'],
    ['/products', '/measurement-units'],
    ['/stock-movements'],
    ['/reports'],
  ]);
  expect(pathsOf(aUser(['cashier'], EVERYTHING))).toEqual([['/pos-terminals'], ['/stock-movements']]);
  expect(checkUserPermission(aUser(['seller'], EVERYTHING), 'products', 'update')).toBe(false);
});
