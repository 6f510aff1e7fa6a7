/*
 * Checks which actions a person may perform on a terminal, mostly by calling the services with a
 * plain person object, and once over HTTP with a real shop. The tests share one cashier and the
 * terminal numbers 7 and 8, so their order matters: the first test ends by clearing the grants of
 * terminal 7, which the second one needs. Terminal 8 stays without grants of its own throughout.
 */
import { expect, test } from 'vitest';
import {
  findUserGrants,
  getGrantMap,
  replaceGrants,
} from '../../server/services/access/resourceAccessGrantService.ts';
import { getAccessActions } from '../../server/services/terminals/placeRights.ts';
import { aColleague, anOwner } from '../support/server.ts';
import { anOpenShop } from '../support/shop.ts';

const owner = await anOwner();
const cashier = (await aColleague(owner, 'cashier')).user;
const company_id = cashier.company_id as number;
const person = { user_id: cashier.user_id, company_id, roles: ['cashier'] };
/**
 * The spaces around the type are deliberate: grants saved with them must be found by isAllowed,
 * which asks for the type without them.
 */
const terminalScope = (resource_id: unknown) => ({ company_id, resource_type: ' posTerminal ', resource_id });
const isAllowed = async (action: string, terminal: unknown, who = person) =>
  (await getAccessActions(who, 'posTerminal', terminal)).includes(action);
const canOpen = (terminal: unknown) => isAllowed('session.open', terminal);
/**
 * Tells 'nothing configured' from 'configured, but nothing allowed'; the second still yields a
 * non-empty result.
 */
const isConfigured = async (terminal: unknown) =>
  (await findUserGrants(person, terminalScope(terminal)))?.length !== 0;

test('a user without configured grants may do everything, and a configured one only what is listed', async () => {
  expect([await canOpen(7), await isConfigured(7)]).toEqual([true, false]);

  // The actions need cleaning: spaces are trimmed, the empty text and '__configured' are dropped,
  // and the two that remain come back sorted.
  const grants = [
    { user_id: cashier.user_id, actions: ['session.open', ' session.close ', '', '__configured'] },
  ];
  // Unusable entries are skipped without an error, so the resulting map has a single person.
  const strays = [null, { user_id: 'nobody', actions: ['x'] }];
  const map = await replaceGrants(terminalScope(7), [...grants, ...strays], cashier.user_id);
  expect(map).toMatchObject([
    {
      user: { username: cashier.username, roles: [{ name: 'cashier' }] },
      actions: ['session.close', 'session.open'],
    },
  ]);
  expect([await canOpen(7), await isAllowed('sale.credit.create', 7)]).toEqual([true, false]);
  expect(await canOpen(8)).toBe(true);

  // An entry without actions locks the person out of the terminal. The empty list further down
  // does the opposite: it removes the configuration, and everything is allowed again.
  await replaceGrants(terminalScope(7), [{ user_id: cashier.user_id }]);
  expect([await canOpen(7), await isConfigured(7)]).toEqual([false, true]);
  expect(await getGrantMap(terminalScope(7))).toMatchObject([{ actions: [] }]);
  await replaceGrants(terminalScope(7), []);
  expect(await canOpen(7)).toBe(true);
});

test('a grant for all terminals counts on each of them', async () => {
  // The negative number stands for all terminals. One general grant also ends the default of
  // allowing everything, so closing a session on terminal 7 is refused.
  await replaceGrants(terminalScope(-3), [{ user_id: cashier.user_id, actions: ['session.open'] }]);
  expect([await canOpen(7), await isAllowed('session.close', 7)]).toEqual([true, false]);
  // The map of a terminal shows just what was set for that terminal, not the general grants that
  // apply there too.
  expect(await getGrantMap(terminalScope(7))).toEqual([]);
  await replaceGrants(terminalScope(0), []);
});

test('grants that cannot be stored leave the earlier ones as they are', async () => {
  const shop = await anOpenShop();
  const path = '/api/pos-cash/terminals/access-grants';
  const { terminal_id } = shop;
  const grant = (actions: string[]) =>
    shop.owner.put(path, { terminal_id, grants: [{ user_id: shop.owner.user.user_id, actions }] });
  expect((await grant(['session.open'])).status).toBe(200);
  // The repeated action makes saving fail with a conflict. Replacing removes the old grants as
  // well, so both steps must succeed or fail together; otherwise the person would be left with
  // none.
  expect((await grant(['a', 'a'])).status).toBe(409);
  const { body } = await shop.owner.get(`${path}?terminal_id=${terminal_id}`);
  expect(body.data).toMatchObject([{ actions: ['session.open'] }]);
  await expect(replaceGrants({ resource_type: 'posTerminal' }, [])).rejects.toThrow(
    'company_id y resource_type son obligatorios',
  );
});

test('users with full access need no grants, and users without a company are refused', async () => {
  await replaceGrants(terminalScope(7), [{ user_id: cashier.user_id }]);
  // Same person, whose empty grant would forbid everything; the additional role, spelled with a
  // capital, overrules it.
  const admin = { ...person, roles: ['cashier', 'Admin'] };
  expect(await isAllowed('session.open', 7, admin)).toBe(true);
  // Terminal 8 has no grants and would be open by default, so the refusal can only come from the
  // company id of 0.
  const stray = { ...person, company_id: 0 };
  expect(await isAllowed('session.open', 8, stray)).toBe(false);
});
