/*
 * Cancelling a sale does not cancel its electronic invoice, which still needs a credit note. The
 * test follows this debt for an accepted and for an unanswered invoice: first in the dialog after
 * the cancellation, then in the list of invoices, until a credit note settles it. Invoices and
 * notes are made through the API, and some states are written straight to the database, while the
 * page only shows the results.
 */
import { expect, test } from 'vitest';
import { DianDocument } from '../../server/model/invoicing/dianDocument.ts';
import { formatBusinessDateTime } from '../../server/utils/businessTime.ts';
import { findAccessibilityViolations } from '../support/browser.ts';
import { setUpInvoicing } from '../support/invoicing.ts';
import { anOpenShop } from '../support/shop.ts';
import { visit } from '../support/visit.ts';

test.each([
  { status: 'ACCEPTED', notice: 'ya fue aceptada: falta hacer su nota crédito.' },
  {
    status: 'PENDING',
    notice: 'todavía no tiene respuesta. Si la aceptan, habrá que hacer su nota crédito.',
  },
])('cancelling a sale with a $status invoice shows the credit note due', async ({ status, notice }) => {
  process.env.DIAN_STAND_IN = '1';
  const { owner, products, sell } = await anOpenShop();
  await setUpInvoicing(owner);
  const { sale_id } = (await sell(products[0] ?? 0, 1)).body.data.sale;
  const { data } = (await owner.post(`/api/dian/documents/from-sale/${sale_id}`, {})).body;
  await owner.post(`/api/dian/documents/${data.dian_document_id}/send`);
  // Written over whatever state sending left behind, so that each case starts from exactly the
  // state it names. It has to follow the sending, which could change the state again.
  await DianDocument.update({ status }, { dian_document_id: data.dian_document_id });

  const page = await visit('/pos-orders', { person: owner });
  await page.getByRole('button', { name: 'Anular venta' }).click();
  await page.getByRole('alertdialog').getByRole('button', { name: 'Anular venta' }).click();
  const dialog = page.getByRole('dialog', { name: 'Venta cancelada' });
  await dialog.getByText(`La factura SETP990000000 ${notice}`).waitFor();
  expect(await findAccessibilityViolations(page)).toEqual([]);
  await dialog.getByRole('button', { name: 'Cerrar' }).last().click();
  await dialog.waitFor({ state: 'hidden' });

  // The list of invoices shows the missing credit note, also if the invoice is accepted later.
  await page.goto('/organization-settings');
  await page.getByRole('tab', { name: 'Facturación' }).click();
  // An unanswered invoice is listed as waiting until its state is asked for. From there on both
  // cases expect the same missing credit note.
  if (status === 'PENDING') {
    await page.getByRole('tab', { name: /Enviadas/ }).click();
    await page.getByRole('listitem', { name: 'Falta la respuesta.' }).waitFor();
    await page.getByRole('button', { name: 'Consultar estado' }).click();
  }
  await page.getByRole('button', { name: 'Ajustes avanzados' }).click();
  await page.getByRole('tab', { name: /Enviadas/ }).click();
  await page.getByRole('listitem', { name: 'Venta anulada: falta la nota crédito' }).waitFor();
  await page.getByText('Hasta 100 documentos').waitFor();

  // With its credit note, the invoice no longer counts, nor does a note that was refused before.
  const form = { document_type: 'CREDIT_NOTE', corrected_document_id: data.dian_document_id };
  // Each call makes a new note for the same invoice: the first one is marked as refused, the
  // second one is sent.
  const makeNote = async (): Promise<number> =>
    (await owner.post(`/api/dian/documents/from-sale/${sale_id}`, form)).body.data.dian_document_id;
  const refused = { status: 'REJECTED', sent_at: formatBusinessDateTime() };
  // A refused note settles nothing, so the list still has to count one error after the update.
  await DianDocument.update(refused, { dian_document_id: await makeNote() });
  await page.getByRole('button', { name: 'Actualizar' }).click();
  const errors = page.getByText('1 con error DIAN');
  await errors.waitFor();
  await owner.post(`/api/dian/documents/${await makeNote()}/send`);
  await page.getByRole('button', { name: 'Actualizar' }).click();
  // The invoice less its credit note comes to zero, so nothing is left to correct.
  await page.getByRole('row', { name: 'SETP990000000' }).getByText('Con sus notas: $ 0').waitFor();
  // The refused note is still stored, but it must stop counting as an error once another note has
  // settled the invoice.
  await errors.waitFor({ state: 'hidden' });
});
