import { expect, test } from 'vitest';
import { barriersOf } from '../support/browser.ts';
import { prepare } from '../support/invoicing.ts';
import { anOpenShop } from '../support/shop.ts';
import { visit } from '../support/visit.ts';

test('whoever cancels a sale with an accepted invoice reads that its credit note is due', async () => {
  process.env.DIAN_STAND_IN = '1';
  const { owner, products, sell } = await anOpenShop();
  await prepare(owner);
  const { sale_id } = (await sell(products[0] ?? 0, 1)).body.data.sale;
  const { data } = (await owner.post(`/api/dian/documents/from-sale/${sale_id}`, {})).body;
  await owner.post(`/api/dian/documents/${data.dian_document_id}/send`);

  const page = await visit('/pos-orders', { person: owner });
  await page.getByRole('button', { name: 'Anular venta' }).click();
  await page.getByRole('alertdialog').getByRole('button', { name: 'Anular venta' }).click();
  const dialog = page.getByRole('dialog', { name: 'Venta cancelada' });
  await dialog.getByText('La factura SETP990000000 ya fue aceptada: falta hacer su nota crédito.').waitFor();
  expect(await barriersOf(page)).toEqual([]);
  await dialog.getByRole('button', { name: 'Cerrar' }).last().click();
  await dialog.waitFor({ state: 'hidden' });
});
