/*
 * Walks through the electronic invoicing settings in a browser and checks the result on the page,
 * through the API, or both. Each test creates its own owner or shop, so stored data does not pass
 * from one test to the next, while one billing service started at the top is shared by the whole
 * file. Most tests prepare the company through the API and use the page for the part under test.
 * Several change the configuration or a sale behind the open page, to check that the page does not
 * act on old data.
 */
import type { Page } from 'playwright-core';
import { afterAll, beforeEach, expect, test } from 'vitest';
import { aBillingService, says } from '../support/billingService.ts';
import { findAccessibilityViolations, untilAnswered } from '../support/browser.ts';
import { certificate, password } from '../support/certificate.ts';
import { createDocument, SETUP, setUpInvoicing } from '../support/invoicing.ts';
import { anOwner, type Person } from '../support/server.ts';
import { anOpenShop } from '../support/shop.ts';
import { press, visit } from '../support/visit.ts';

const billing = await aBillingService();
afterAll(billing.close);
// Set again before each test, so that no test depends on what an earlier one left in the
// environment.
beforeEach(() => {
  process.env.DIAN_STAND_IN = '1';
});

/**
 * The pattern matches a part of the tab's name, so the tab may show more text than the word given
 * here.
 */
const step = (page: Page, name: RegExp) => page.getByRole('tab', { name });

async function openInvoicing(person: Person) {
  const page = await visit('/organization-settings', { person });
  await page.getByRole('tab', { name: 'Facturación' }).click();
  return page;
}

test('an owner prepares electronic invoicing step by step until the first accepted invoice', async () => {
  const owner = await anOwner();
  // The order of these values has to match the labels in `begun`, because `Object.values` returns
  // them in the order written here.
  const known = { email: 'hola@shop.co', phone: '3001234567', address: 'Calle 45 # 13-20' };
  await owner.put(`/api/companies/${owner.user.company_id}`, known);
  const page = await openInvoicing(owner);
  await page.getByText('nada llega a la DIAN').waitFor();
  await page.getByText('16 pendientes').waitFor();
  await page.getByText('8 pendientes adicionales').waitFor();
  // Eight requirements have a button of their own and eight more are summed up as additional,
  // which gives the 16 above.
  expect(await page.getByRole('button', { name: /Ajustar/ }).count()).toBe(8);
  const readField = (label: string) => page.getByLabel(label).inputValue();
  const begun = ['Correo de facturacion', 'Telefono', 'Direccion fiscal'];
  // Polled, because the fields are filled after the company's data has arrived.
  await expect.poll(() => Promise.all(begun.map(readField))).toEqual(Object.values(known));

  await page.getByLabel('NIT emisor').fill('900123456');
  await page.getByLabel('DV', { exact: true }).fill('7');
  await page.getByLabel('Correo de facturacion').fill('facturas@shop.co');
  // A text field until the municipalities have been read.
  await page.getByRole('combobox', { name: 'Municipio DIAN' }).selectOption('05001');
  // The first two digits of a municipality code are its department, so choosing 05001 also sets
  // 05.
  expect(await page.getByLabel('Departamento DIAN').inputValue()).toBe('05');
  await page.getByLabel('Departamento DIAN').selectOption('08');
  expect(await page.getByLabel('Municipio DIAN').inputValue()).toBe('');
  // Has to be chosen again after the change of department, since 05001 does not belong to 08.
  await page.getByLabel('Municipio DIAN').selectOption('08001');

  await page.getByRole('button', { name: /Software ID/ }).click();
  // Pressing a pending requirement must put the cursor in the field that is missing.
  await page.locator(':focus').and(page.getByLabel('Software ID')).waitFor();
  await page.getByLabel('Software ID').fill('soft-1');
  await page.getByLabel('Software PIN').fill('75315');
  await page.getByLabel('Test set ID').fill('set-1');
  await press(page, 'Aplicar datos DIAN');
  await page.getByRole('button', { name: /Clave tecnica/ }).click();
  await page.getByLabel('Clave tecnica').fill('fc8eac422eba16e2');
  // The exact match matters: without it "1 pendiente" would also be found inside "11 pendientes".
  // What remains is the certificate.
  await page.getByText('1 pendiente', { exact: true }).waitFor();

  await page.getByRole('button', { name: /Certificado digital/ }).click();
  await press(page, 'Gestionar certificado');
  const dialog = page.getByRole('dialog');
  await dialog.getByLabel('Archivo').setInputFiles({ name: 'firma.p12', mimeType: '', buffer: certificate });
  // A wrong password comes first. The dialog has to stay open with the chosen file, because the
  // second attempt fills in the password alone.
  await dialog.getByLabel('Contrasena').fill('otra');
  await press(page, 'Cargar certificado');
  await page.getByText('La contraseña no abre el certificado.').first().waitFor();
  await dialog.getByLabel('Contrasena').fill(password);
  await press(page, 'Cargar certificado');
  await dialog.waitFor({ state: 'hidden' });
  await page.getByText('Lista para pruebas').waitFor();

  await step(page, /Pruebas/).click();
  // Double-clicked on purpose: the check below expects a single document.
  await page.getByRole('button', { name: 'Crear prueba' }).dblclick();
  await page.getByText('Documento creado').waitFor();
  await step(page, /Enviadas/).click();
  expect((await owner.get('/api/dian/documents')).body.data).toHaveLength(1);
  expect(await findAccessibilityViolations(page)).toEqual([]);
  await press(page, 'Enviar a DIAN');
  await page.getByText('Habilitacion autorizada').waitFor();
  await page.getByText('No hay facturas reales en produccion todavia').waitFor();
  await page.getByText('nada llega a la DIAN').first().waitFor();
  await step(page, /Correo/).click();
  // The name contains markup, which the preview must show as text. Unescaped, the tags would
  // become part of the mail's HTML.
  await page.getByLabel('Nombre remitente').fill('Pan <b>& Sol</b>');
  const preview = page.getByTitle('Vista previa correo factura');
  expect(await preview.getAttribute('srcdoc')).toContain('Pan &lt;b&gt;&amp; Sol&lt;/b&gt;');
  expect(await preview.getAttribute('sandbox')).toBe('');
  const total = await preview.contentFrame().getByText('$ 0').boundingBox();
  const frame = await preview.boundingBox();
  // Both boxes are measured from the same origin, so this compares right edges: the total must end
  // before the frame does, or it would be cut off.
  expect((total?.x ?? 0) + (total?.width ?? 0)).toBeLessThan((frame?.x ?? 0) + (frame?.width ?? 0));
  expect(await findAccessibilityViolations(page)).toEqual([]);
});

test('a sale can be invoiced by its receipt number, and an unknown number is marked in the field', async () => {
  const shop = await anOpenShop({ products: [{ price: 3000 }] });
  const [product_id] = shop.products;
  const { invoice_number, sale_id } = (await shop.sell(product_id ?? 0, 2)).body.data.sale;
  await setUpInvoicing(shop.owner);
  const page = await openInvoicing(shop.owner);
  await step(page, /Pruebas/).click();
  const sale = page.getByLabel('Venta POS opcional');
  // Has the form of a receipt number, so the error comes from the search for the sale and not from
  // the format.
  await sale.fill('POS-20200101-0001');
  await press(page, 'Crear prueba');
  // Looks for the message inside the field that contains this input, so a general notice elsewhere
  // on the page would not be enough.
  await page.locator('.field', { has: sale }).getByText('Ninguna venta tiene este número.').waitFor();
  await sale.fill(invoice_number);
  await press(page, 'Crear prueba');
  await page.getByText('Documento creado').waitFor();
  await step(page, /Enviadas/).click();
  const invoices = page.getByRole('row', { name: /SETP/ });
  // Expects exactly one row, so the failed attempt has left no invoice. The total is 2 × 3000 =
  // 6000.
  await expect
    .poll(() => invoices.allTextContents())
    .toEqual([expect.stringMatching(`Consumidor final${invoice_number}.*6.000`)]);
  // Nothing is sent while the client cannot load whether the company is in production.
  await page.route('**/api/dian/configuration', route => route.abort());
  // The failure has to be visible before the route is removed, or the request could still succeed.
  // The document then has to be READY, which shows that it was not sent.
  await press(page, 'Enviar a DIAN');
  await page.getByText('No pudimos conectar').first().waitFor();
  await page.unroute('**/api/dian/configuration');
  expect((await shop.owner.get('/api/dian/documents')).body.data).toMatchObject([{ status: 'READY' }]);
  // Another window switches to production: sending now needs a confirmation.
  await shop.owner.put('/api/dian/configuration', { environment: 'PRODUCTION' });
  await press(page, 'Enviar a DIAN');
  const confirmation = page.getByRole('dialog', { name: 'Enviar a DIAN' });
  // The page was not reloaded after the change to production, so it has to ask for the current
  // configuration when the button is pressed.
  await confirmation.getByText('para Consumidor final por $ 6.000').waitFor();
  // Lets the running requests finish first, so that the dialog holds the old total when the sale
  // changes.
  await untilAnswered(page);
  // The sale changes before the press, so that its new total has to be confirmed.
  const saleItems = [{ product_id, quantity: 1, unit_price: 3000 }];
  await shop.owner.put(`/api/pos-sales/${sale_id}`, { saleItems, discount: 0, tax: 0 });
  // Confirms 6000 while the sale is now worth 1 × 3000. This must be refused, and the next dialog
  // has to show the new total.
  await confirmation.getByRole('button', { name: 'Enviar a DIAN' }).click();
  await page.getByText('El total de la venta cambió.').first().waitFor();
  await press(page, 'Enviar a DIAN');
  await confirmation.getByText('para Consumidor final por $ 3.000').waitFor();
});

test('a sale is invoiced to its own customer, not that of the previous document, and the list says how to send it', async () => {
  const { owner, products, sell } = await anOpenShop();
  await setUpInvoicing(owner);
  const { dian_document_id } = (await createDocument(owner)).body.data;
  // The first document is sent before the change to production, so that the company already has a
  // sent invoice when the page opens.
  await owner.post(`/api/dian/documents/${dian_document_id}/send`);
  await owner.put('/api/dian/configuration', { environment: 'PRODUCTION', numbering_prefix: 'FE' });
  const page = await openInvoicing(owner);
  await press(page, 'Ajustes avanzados');
  await step(page, /Pruebas/).click();
  const createFor = async (customer: string, invoice_number = '') => {
    // The wait starts before the press, so that a quick answer is not missed. The pattern covers
    // documents with and without a sale.
    const created = page.waitForResponse(/documents(\/from-sale\/.*)?$/);
    await page.getByLabel('Venta POS opcional').fill(invoice_number);
    await press(page, 'Editar payload');
    const dialog = page.getByRole('dialog');
    const payload = dialog.getByRole('textbox');
    // Replaces the default customer if the payload has it. If the name of an earlier customer were
    // still there, nothing would be replaced and the check of `customer_name` would fail.
    const text = (await payload.inputValue()).replace('Consumidor final', customer);
    await payload.fill(text.replace('Producto POS', 'Pan'));
    await dialog.getByRole('button', { name: 'Crear prueba' }).click();
    expect((await (await created).json()).data.customer_name).toBe(customer);
    // Otherwise another press would invoice the payload that is shown for the next document.
    await dialog.waitFor({ state: 'hidden' });
  };
  const sales: string[] = [];
  for (let count = 0; count < 3; count += 1) {
    sales.push((await sell(products[0] ?? 0, 1)).body.data.sale.invoice_number);
  }
  await createFor('Ferretería El Tornillo', sales[0]);
  // The sale number has to be gone after the invoice is created, or the next document would be
  // made for the same sale.
  expect(await page.getByLabel('Venta POS opcional').inputValue()).toBe('');
  await createFor('Consumidor final', sales[1]);
  await createFor('Panadería Sol');
  // Follows a document for Panadería Sol that has no sale, so this sale must not take over that
  // customer.
  await createFor('Consumidor final', sales[2]);
  // A new invoice for the same sale begins with the customer of the first one, who is named before it is created.
  await page.getByLabel('Venta POS opcional').fill(sales[0] ?? '');
  await page.getByText('La factura nueva es para Ferretería El Tornillo').waitFor();
  // The payload already names this customer, so the replacement in `createFor` finds nothing to
  // change.
  await createFor('Ferretería El Tornillo', sales[0]);
  await press(page, 'Vista facturas');
  const unsent = page.getByRole('row', { name: sales[2] });
  await unsent.getByText('Sin enviar. Envíala en Ajustes avanzados, Enviadas.').last().waitFor();
});

test('typing the full number of an old invoice selects it for a note, not a newer one with the same prefix', async () => {
  const owner = await anOwner();
  await setUpInvoicing(owner);
  await owner.put('/api/dian/configuration', { numbering_prefix: 'FE', numbering_from: 1, numbering_to: 50 });
  // The next number follows `last_number`, so 0 gives FE1 and 9 gives FE10. The text "FE1" then
  // fits both invoices.
  for (const last_number of [0, 9]) {
    await owner.put('/api/dian/configuration', { last_number });
    const { dian_document_id } = (await createDocument(owner)).body.data;
    await owner.post(`/api/dian/documents/${dian_document_id}/send`);
  }
  const page = await openInvoicing(owner);
  await press(page, 'Ajustes avanzados');
  await step(page, /Pruebas/).click();
  await page.getByLabel('Tipo', { exact: true }).selectOption('CREDIT_NOTE');
  const invoice = page.getByRole('combobox', { name: 'Factura que corrige' });
  await invoice.click();
  // The newer FE10 comes first in the list, so taking the first match for "FE1" would pick the
  // wrong invoice.
  await expect.poll(() => page.getByRole('option', { name: /FE/ }).allInnerTexts()).toEqual(['FE10', 'FE1']);
  await invoice.fill('FE1');
  await page.keyboard.press('Enter');
  expect(await invoice.inputValue()).toBe('FE1');
  // A number that selects nothing makes no note for the invoice that was selected before.
  for (const button of ['Crear prueba', 'Editar payload']) {
    // FE2 fits neither invoice. FE1 was selected just before, and both buttons must refuse to fall
    // back on it.
    await invoice.fill('FE2');
    await press(page, button);
    await page.getByText('Nada coincide').waitFor();
    await page.locator(':focus').and(invoice).waitFor();
  }
  // Still the two invoices from the start, so neither button has created a note.
  expect((await owner.get('/api/dian/documents')).body.data).toHaveLength(2);
});

test('an invoice that the tax authority rejects shows the reason, after sending it and after a status request', async () => {
  billing.connect();
  const owner = await anOwner();
  await setUpInvoicing(owner);
  await createDocument(owner);
  const page = await openInvoicing(owner);
  await step(page, /Enviadas/).click();
  // The request itself succeeds with 200 and the rejection is in the body, so the page has to read
  // the status and not just the response code.
  const rejects = (reason: string) => says(200, { data: { status: 'REJECTED', errors: [reason] } });
  const failure = page.locator('.notice', { hasText: 'Accion requerida' });

  billing.answering({ invoice: rejects('FAK24: el NIT no está en el RUT.') });
  await press(page, 'Enviar a DIAN');
  await failure.getByText('FAK24: el NIT no está en el RUT.').waitFor();
  // Now sending leaves the invoice pending and the status request brings the rejection. The reason
  // differs from the first one, so a message that is still on the page cannot satisfy the last
  // wait.
  billing.answering({
    invoice: says(200, { data: { status: 'PENDING' } }),
    state: rejects('FAB05: la resolución venció.'),
  });
  await press(page, 'Enviar a DIAN');
  // Waits until the invoice has been sent again, since the status request belongs to that second
  // attempt.
  await page.getByText('Accion ejecutada').waitFor();
  await press(page, 'Consultar estado');
  await failure.getByText('FAB05: la resolución venció.').waitFor();
});

test('a stored technical key is shown masked, and saving the form again keeps it', async () => {
  const owner = await anOwner();
  await owner.put('/api/dian/configuration', { ...SETUP, technical_key: 'fc8eac422eba16e2' });
  const page = await openInvoicing(owner);
  await step(page, /Numeracion/).click();
  const key = page.getByLabel('Clave tecnica');
  // The page shows the last four characters of the key and not the key itself.
  await expect.poll(() => key.inputValue()).toBe('…16e2');
  // Saves while the field still shows the mask, which must not be taken for a new key.
  await press(page, 'Guardar');
  await page.getByText('Configuracion guardada').waitFor();
  await key.click();
  // Typed with the keyboard, because `fill` would replace the content by itself. The value must be
  // just the new text, so the mask has to give way when the user starts to type.
  await page.keyboard.type('abcd1234');
  expect([await key.inputValue(), await key.getAttribute('type')]).toEqual(['abcd1234', 'password']);
  await press(page, 'Guardar');
  // The new mask ends in the last four characters of "abcd1234", so the typed key has replaced the
  // old one.
  await expect.poll(() => key.inputValue()).toBe('…1234');
});

test('the typed text is kept when the server cannot be reached, and the error stays visible', async () => {
  const owner = await anOwner();
  const page = await openInvoicing(owner);
  await page.getByLabel('NIT emisor').fill('900123456');
  // Blocked after the form has loaded, so the failure affects saving and not the first display.
  await page.route('**/api/dian/configuration', route => route.abort());
  await press(page, 'Guardar');
  await page.getByText('Accion requerida').waitFor();
  expect(await page.getByLabel('NIT emisor').inputValue()).toBe('900123456');
  await page.unroute('**/api/dian/configuration');
  // Saves again without typing anything, so the number that is stored must be the one kept in the
  // form.
  await press(page, 'Guardar');
  await page.getByText('Configuracion guardada').waitFor();
  expect((await owner.get('/api/dian/configuration')).body.data.identification_number).toBe('900123456');
});
