import { expect, test } from 'vitest';
import { aColleague, type Person } from '../support/server.ts';
import { anOpenShop } from '../support/shop.ts';

const ask = (person: Person, request_id: string) => person.post(`/api/pos-cash/sent-sales/${request_id}`);

test('a cashier whose right to sell was taken away still learns what became of her last sale', async () => {
  const shop = await anOpenShop();
  const [rice = 0] = shop.products;
  const cashier = await aColleague(shop.owner, 'cashier');
  const sale = (await shop.sell(rice, 1, { request_id: 'lost' })).body.data.sale;
  await shop.owner.put(`/api/users/${cashier.user.user_id}`, { role: 'user' });
  expect((await cashier.post('/api/pos-cash/sales', { request_id: 'lost' })).status).toBe(403);

  const { sale_id, invoice_number, payment_status } = sale;
  expect((await ask(cashier, 'lost')).body.data).toEqual({ sale_id, invoice_number, payment_status });
  expect((await ask(cashier, 'never came')).body.data).toBeNull();
  const stranger = (await anOpenShop()).owner;
  expect((await ask(stranger, 'lost')).body.data).toBeNull();
  expect((await ask(cashier, 'lost')).body.data).toMatchObject({ sale_id });
});

test('a sale that counts as not stored is not stored later, however late it arrives', async () => {
  const shop = await anOpenShop({ products: [{ stock: 100 }] });
  const [rice = 0] = shop.products;
  const told: boolean[] = [];
  for (const request_id of Array.from({ length: 12 }, (_, index) => `late-${index}`)) {
    const sell = () => shop.sell(rice, 1, { request_id });
    const question = () => ask(shop.owner, request_id);
    const isEarly = told.length % 2 === 0;
    const [first, second] = await Promise.all(isEarly ? [sell(), question()] : [question(), sell()]);
    const [sale, answer] = isEarly ? [first, second] : [second, first];
    expect(sale.status).toBe(answer.body.data ? 201 : 409);
    told.push(answer.body.data !== null);
  }
  expect(await shop.stockOf(rice)).toBe(100 - told.filter(Boolean).length);
});
