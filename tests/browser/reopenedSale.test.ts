import { expect, test } from 'vitest';
import { anOpenShop } from '../support/shop.ts';
import { visit } from '../support/visit.ts';

test('a credit that is opened again and paid lands in the open register, once', {
  timeout: 60_000,
}, async () => {
  const shop = await anOpenShop({ products: [{ name: 'Arroz', stock: 10, price: 1000 }] });
  const [rice = 0] = shop.products;
  const onCredit = { payment_status: 'PENDING', payment_method_id: undefined, client_id: shop.client_id };
  const { sale_id, invoice_number } = (await shop.sell(rice, 2, onCredit)).body.data.sale;

  const page = await visit(`/pos-orders/edit/${sale_id}`, { person: shop.owner });
  const press = (name: string | RegExp) => page.getByRole('button', { name }).last().click();
  await page.getByText(`Venta restaurada desde ${invoice_number}`).waitFor();
  expect(await page.getByRole('button', { name: 'Disminuir cantidad' }).isDisabled()).toBe(true);
  await press('Aumentar cantidad');

  // The money is taken, and nobody hears of it.
  let isLost = false;
  await page.route('**/settle', async route => {
    const response = await route.fetch();
    if (isLost) return route.fulfill({ response });
    isLost = true;
    await route.abort();
  });
  await press(/^Cobrar pedido/);
  await press(/^Cobrar \$/);
  await press('Cobrar');
  await press(/^Enviar de nuevo/);
  await page.getByRole('article').waitFor();

  const sale = (await shop.owner.get(`/api/pos-sales/${sale_id}`)).body.data;
  expect(sale).toMatchObject({
    payment_status: 'PAID',
    status: 'COMPLETED',
    saleItems: [{ quantity: 3 }],
    payments: [{ amount: 3000, notes: `Abono factura ${invoice_number}` }],
  });
  const summary = (await shop.owner.get(`/api/pos-cash/sessions/${shop.session_id}`)).body.data;
  expect(summary.totals.net_sales_amount).toBe(3000);
  expect(await shop.stockOf(rice)).toBe(7);
});
