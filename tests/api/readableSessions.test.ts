/*
 * Checks which register sessions a person can read, depending on her access. It sets up two
 * terminals, the second at a location of its own, each with an open session, and sells two units
 * at the first. Colleagues assigned to the second location must find just the session of that
 * terminal, both in the list and among the single summaries, while the owner and a bookkeeper find
 * both sessions.
 */
import { expect, test } from 'vitest';
import { Location } from '../../server/model/catalog/location.ts';
import { aColleague, type Person } from '../support/server.ts';
import { anOpenShop } from '../support/shop.ts';

const CASH = '/api/pos-cash';

test('a cashier can read the register of her terminal, and no others', async () => {
  const shop = await anOpenShop();
  const { owner, company_id, cash, session_id: here } = shop;
  const { location_id } = await Location.create({ company_id, name: 'Bodega' });
  const { body } = await owner.post(`${CASH}/terminals`, {
    ...{ location_id, terminal_name: 'Caja 2' },
    registers: [{ name: 'Cajón', payment_method_ids: [cash] }],
  });
  const { terminal_id } = body.data;
  const there = (await owner.post(`${CASH}/sessions/open`, { terminal_id })).body.data.session.session_id;
  const cycle = (await owner.post(`${CASH}/operational-cycles/open`, { terminal_id })).body.data.cycle_id;
  await shop.sell(shop.products[0] ?? 0, 2);

  await owner.post('/api/roles', { name: 'only-sells', permissions: ['posOrders.create'] });
  await owner.post('/api/roles', { name: 'bookkeeper', permissions: ['posRegisterSessions.read'] });
  const read = async (person: Person, path: string) => (await person.get(CASH + path)).body.data;
  // Collects session ids from the list and from the two summaries. A summary that the person may
  // not read has no `session`, and flatMap drops the empty array that stands for it, so [[there],
  // [there]] means the same single session both ways.
  const seenBy = async (person: Person) => {
    const sessions: { session_id: number }[] = await read(person, '/sessions');
    const summaries = [await read(person, `/sessions/${here}`), await read(person, `/sessions/${there}`)];
    return [
      sessions.map(({ session_id }) => session_id),
      summaries.flatMap(({ session }) => session?.session_id ?? []),
    ];
  };
  const cashier = await aColleague(owner, 'cashier', { location_id });
  for (const person of [cashier, await aColleague(owner, 'only-sells', { location_id })]) {
    expect(await seenBy(person)).toEqual([[there], [there]]);
    expect(await read(person, `/sessions?terminal_id=${shop.terminal_id}`)).toEqual([]);
  }
  expect(await read(cashier, `/sessions/open?operational_cycle_id=${cycle}`)).toMatchObject([
    { terminal_id },
  ]);
  const breakdown = `/dashboard/payment-methods?session_id=${here}`;
  expect(await read(cashier, breakdown)).toEqual([]);
  expect(await read(owner, breakdown)).toMatchObject([{ total_received: 2000 }]);
  for (const person of [owner, await aColleague(owner, 'bookkeeper')]) {
    // The list starts with the newest session, while the summaries keep the order in which they
    // were requested.
    expect(await seenBy(person)).toEqual([
      [there, here],
      [here, there],
    ]);
  }
});
