/*
 * Drives the quotations screen in a real browser and compares what it shows with what the server
 * has stored. A test first arranges a shop and its data through the owner's API client, then opens
 * the page and acts through labels and buttons, and mostly ends by reading the quotation or the
 * sale back through the API. Changes by a colleague are API calls made while a dialog is open, so
 * their place between two presses is the point of the test. Texts on the page are awaited before
 * counts and disabled states are read, because those reads return the state of the moment and do
 * not wait.
 */
import type { Page } from 'playwright-core';
import { expect, test } from 'vitest';
import { ProductPresentation } from '../../server/model/catalog/productPresentation.ts';
import { findAccessibilityViolations, searchAndChoose } from '../support/browser.ts';
import { aColleague, anOwner } from '../support/server.ts';
import { anOpenShop, aShop } from '../support/shop.ts';
import { press, visit } from '../support/visit.ts';
import { pauseBetweenPresses } from '../support/waiter.ts';

const PATH = '/api/quotations';
/**
 * Doubles as the check that an action succeeded: a dialog that stays open with an error makes this
 * time out. It also passes at once if no dialog exists, so call it after an action in an open one.
 */
const waitForClosedDialog = (page: Page) => page.getByRole('dialog').waitFor({ state: 'hidden' });
/**
 * For saves that must succeed. Waiting for the dialog to close matters because callers read the
 * stored quotation right afterwards. Where the form should refuse, the tests press the button
 * directly and wait for the message instead.
 */
async function save(page: Page) {
  await press(page, 'Guardar cotización');
  await waitForClosedDialog(page);
}

// Two windows of the same owner take part. `page` creates the quotation and is then left alone, so
// that its list is out of date when `nextDay` has changed and converted the quotation.
test('a quotation can be sent to a client, changed the next day and sold once, even if its response is lost', async () => {
  const shop = await anOpenShop({
    products: [{ name: 'Arroz', price: 1000, stock: 10 }, { name: 'Aceite' }],
  });
  const { owner, products, terminal_id } = shop;
  const page = await visit('/quotations', { person: owner });
  // An empty list shows this button twice.
  await page.getByRole('button', { name: 'Nueva cotización' }).first().click();
  await press(page, 'Guardar cotización');
  await page.getByText('Agrega al menos una línea').first().waitFor();
  await searchAndChoose(page, 'Cliente', 'Doña Rosa');
  await page.getByLabel('Válida hasta').fill('2027-03-10');
  // Playwright refuses to act on a locator that matches several elements, so `last()` settles on
  // the last field with this label.
  await page.getByLabel('Estado').last().selectOption('Enviada');
  await searchAndChoose(page, 'Línea 1 · Producto o servicio', 'Producto · Arroz');
  await page.getByLabel('Línea 1 · Cantidad').fill('2,5');
  // The smallest whole discount that is too high: 2,5 × 1000 = 2500, and 2501 is one more. The
  // decimal comma of the quantity is read as 2.5, as the stored item shows further down.
  await page.getByLabel('Línea 1 · Descuento').fill('2501');
  await press(page, 'Agregar');
  // A line with a price but no product. The next press must therefore report two different errors
  // together, one for each line.
  await page.getByLabel('Línea 2 · Precio').fill('500');
  await press(page, 'Guardar cotización');
  await page.getByText('Elige el producto o servicio de esta línea, o quítala').waitFor();
  await page.getByText('Mayor que el precio').waitFor();
  // Both errors are removed in different ways: the discount is emptied, the second line is taken
  // out. What remains is one line of 2500 without a discount.
  await page.getByLabel('Línea 1 · Descuento').fill('');
  await press(page, 'Línea 2 · Quitar línea');
  expect(await findAccessibilityViolations(page)).toEqual([]);
  await save(page);
  const [quotation] = (await owner.get(PATH)).body.data;
  expect(quotation).toMatchObject({
    client: { name: 'Doña Rosa' },
    status: 'sent',
    valid_until: '2027-03-10 00:00:00',
    total_amount: 2500,
    items: [{ description: 'Arroz', quantity: 2.5, unit_price: 1000 }],
  });

  const nextDay = await visit('/quotations', { person: owner });
  await press(nextDay, 'Editar');
  await nextDay.getByLabel('Línea 1 · Cantidad').fill('3');
  // 3 × 1000. The summary has to show the new total before the form is saved, because the total on
  // display is part of what the user agrees to.
  await nextDay.getByLabel('Resumen').getByText('$ 3.000').last().waitFor();
  await save(nextDay);
  await nextDay.getByText('$ 3.000').last().waitFor();

  // `route.fetch()` lets the request reach the server, which converts the quotation, and `abort()`
  // then gives the page a network failure. The page cannot tell from this whether the sale exists,
  // yet the row must end up as converted. The interception applies to `nextDay` alone.
  await nextDay.route('**/convert-to-sale', async route => {
    await route.fetch();
    await route.abort();
  });
  await press(nextDay, 'Convertir a venta');
  await press(nextDay, 'Convertir');
  const row = nextDay.getByRole('row').filter({ hasText: 'Convertida' });
  await row.waitFor();
  // Neither editing nor converting is offered any more. `count()` does not wait, so this must
  // follow the wait for the converted row.
  expect(await row.getByRole('button').count()).toBe(0);

  // The other window still shows the button to convert it.
  await press(page, 'Convertir a venta');
  // This window has no interception, so its request gets a real answer: the server refuses a
  // second conversion.
  await page.getByText('La cotización ya fue convertida').waitFor();
  const sales = (await owner.get('/api/pos-sales')).body.data;
  // `toMatchObject` also compares the length of an array, so a second sale from the lost response
  // or from the other window would fail here.
  expect(sales).toMatchObject([{ terminal_id, total_amount: 3000, payment_status: 'PENDING' }]);
  // 10 − 3 = 7. Taking the goods out twice would leave 4.
  expect(await shop.stockOf(products[0] as number)).toBe(7);
  await nextDay.getByRole('link', { name: 'Movimiento de Stock' }).click();
  await nextDay.getByText('-3', { exact: true }).waitFor();
});

test('a quotation is sold only for the total that the dialog shows, even if a colleague changes it meanwhile', async () => {
  const shop = await anOpenShop({ products: [{ price: 37_000 }] });
  const { owner, products, client_id } = shop;
  // Without a unit price the price of the product applies: one piece makes 37 000 and six make 222
  // 000. The same body serves to create the quotation and to replace its items.
  const offer = (quantity: number) => ({ client_id, items: [{ product_id: products[0], quantity }] });
  const { quotation_id } = (await owner.post(PATH, offer(1))).body.data;
  const page = await visit('/quotations', { person: owner });
  await press(page, 'Convertir a venta');
  const dialog = page.getByRole('dialog');
  // `\s` also matches a no-break space, which a currency format may put after the sign.
  await dialog.getByText(/\$\s37\.000/).waitFor();
  await page.getByLabel('Pago').selectOption('Efectivo');
  // The dialog is already open with 37 000, so from here on the user is looking at a total that is
  // out of date.
  await owner.put(`${PATH}/${quotation_id}`, offer(6));
  await press(page, 'Convertir');
  await dialog.getByText(/\$\s222\.000/).waitFor();
  // The first press has shown the new total and sold nothing. Waiting for 222.000 before this read
  // ensures that the press has been dealt with.
  expect((await owner.get('/api/pos-sales')).body.data).toEqual([]);
  await pauseBetweenPresses(page);
  await press(page, 'Convertir');
  await waitForClosedDialog(page);
  // The payment follows the total too: a sale of 222 000 with a payment of 37 000 would not pass.
  expect((await owner.get('/api/pos-sales')).body.data).toMatchObject([
    { total_amount: 222_000, payments: [{ amount: 222_000 }] },
  ]);
});

test('a quotation is stored only with the total that its form shows, with the agreed price and the changes of a colleague', async () => {
  const { owner, products } = await anOpenShop();
  // The agreed price of 900 differs from the usual 1000 of the product, so a price that is
  // silently taken from the catalog again would change the totals below.
  const line = { product_id: products[0], quantity: 2, unit_price: 900 };
  const { quotation_id } = (await owner.post(PATH, { items: [line, line] })).body.data;
  const page = await visit('/quotations', { person: owner });
  await press(page, 'Editar');
  const waitForTotal = (total: string) => page.getByLabel('Resumen').getByText(total).last().waitFor();
  // The product that was already selected.
  await searchAndChoose(page, 'Línea 2 · Producto o servicio', 'Arroz');
  // Selecting the same product again must keep the agreed price: 2 × 900 + 7 × 900 = 8100. At the
  // catalog price the second line would make it 8800.
  await page.getByLabel('Línea 2 · Cantidad').fill('7');
  await waitForTotal('$ 8.100');
  // The colleague puts a line of four in front and leaves the other two as they were: (4 + 2 + 2)
  // × 900 = 7200. The open form still has two lines, so its change has to find the right one of
  // three.
  await owner.put(`${PATH}/${quotation_id}`, { items: [{ ...line, quantity: 4 }, line, line] });
  await press(page, 'Guardar cotización');
  // Both changes combined: (4 + 7 + 2) × 900 = 11 700. The form shows this total before anything
  // is stored, which is why the server still has 7200.
  await waitForTotal('$ 11.700');
  expect((await owner.get(`${PATH}/${quotation_id}`)).body.data.total_amount).toBe(7200);
  await pauseBetweenPresses(page);
  // The second press confirms the combined total. The order of the items matters in the check: the
  // 7 belongs to the middle line, not to the one that the colleague added.
  await save(page);
  expect((await owner.get(`${PATH}/${quotation_id}`)).body.data).toMatchObject({
    total_amount: 11_700,
    items: [{ quantity: 4 }, { quantity: 7 }, { quantity: 2 }],
  });
});

test('unsent quotations are listed with their client and total', async () => {
  const { owner } = await anOpenShop();
  const page = await visit('/quotations', { person: owner });
  // The quantities 2 and 3 give totals of 2000 and 3000, which is how the two notices are told
  // apart at the end.
  for (const quantity of ['2', '3']) {
    await page.getByRole('button', { name: 'Nueva cotización' }).first().click();
    await searchAndChoose(page, 'Cliente', 'Doña Rosa');
    await searchAndChoose(page, 'Línea 1 · Producto o servicio', 'Producto · Arroz');
    await page.getByLabel('Línea 1 · Cantidad').fill(quantity);
    // The products and the client are chosen while still online; the connection is cut just for
    // saving. It comes back at the end of each round so that the next form can be filled in.
    await page.context().setOffline(true);
    await press(page, 'Guardar cotización');
    await press(page, 'Cancelar');
    await waitForClosedDialog(page);
    await page.context().setOffline(false);
  }
  await page.getByText(/Doña Rosa · \$\s2\.000.*No quedó guardado/).waitFor();
  // Notices are shown one at a time, with the quotation of the first round in front, so the second
  // needs this press.
  await press(page, 'Ver el siguiente aviso');
  await page.getByText(/Doña Rosa · \$\s3\.000.*No quedó guardado/).waitFor();
});

test('a changed quotation keeps the values that its form does not show, and loses deleted products and clients', async () => {
  const shop = await anOpenShop({
    products: [
      { name: 'Arroz', stock: 50 },
      { name: 'Panela', stock: 0 },
    ],
  });
  const { owner, company_id, client_id } = shop;
  // The default satisfies the type checker, for which an array element may be undefined. `gone` is
  // the product that gets deleted after the quotation has been made.
  const [product_id = 0, gone] = shop.products;
  const presentation = { company_id, product_id, name: 'Caja', equivalence_units: 12 };
  const { presentation_id } = await ProductPresentation.create(presentation);
  // Price and cost differ from those of the product itself, so the final check can tell whether
  // they were kept or filled in again.
  const box = { product_id, presentation_id, unit_price: 9000, cost_price: 7000 };
  const items = [box, box, { product_id: gone }];
  const { quotation_id } = (await owner.post(PATH, { client_id, items, discount: 300, tax: 100 })).body.data;
  // The deletions come after the quotation is stored, which leaves it with references to a product
  // and a client that the shop no longer offers.
  await owner.delete(`/api/products/${gone}`);
  await owner.delete(`/api/clients/${client_id}`);

  // So high that the form does not scroll: the browser then does not make up for an error that disappears.
  const page = await visit('/quotations', { person: owner, viewport: { width: 1280, height: 1100 } });
  await press(page, 'Convertir a venta');
  await page.getByText('Ya no está en el catálogo: Panela').waitFor();
  await page.getByText('El cliente fue eliminado.').waitFor();
  // `exact` is needed because names otherwise match by substring, and "Convertir a venta" would be
  // found as well.
  expect(await page.getByRole('button', { name: 'Convertir', exact: true }).isDisabled()).toBe(true);
  await press(page, 'Cancelar');
  await press(page, 'Editar');
  await press(page, 'Guardar cotización');
  await page.getByText('Ya no está en el catálogo. Elige otro o quita la línea.').waitFor();
  await page.getByText('Ya no está entre tus clientes.').waitFor();
  // The deleted client is still named in the field, so the user can see whom the error is about.
  // Emptying the field gives the client up, and the sale at the end has none.
  expect(await page.getByLabel('Cliente').inputValue()).toBe('Doña Rosa');
  await page.getByLabel('Cliente').fill('');
  // The error of the client disappears during this press, and the button moves up.
  await press(page, 'Línea 3 · Quitar línea');
  // Unlike a repeated choice of the same product, emptying the field and leaving it with Tab gives
  // up the box. The product chosen next brings its own price and cost.
  await page.getByLabel('Línea 2 · Producto o servicio').fill('');
  await page.keyboard.press('Tab');
  await searchAndChoose(page, 'Línea 2 · Producto o servicio', 'Producto · Arroz');
  // One box at 9000 and one piece at 1000, less the discount of 300 and plus the tax of 100: 9800.
  await page.getByLabel('Resumen').getByText('$ 9.800').waitFor();
  // The other line counts boxes.
  const notice = page.getByText('La cantidad se cuenta en');
  await notice.waitFor();
  expect(await notice.innerText()).toContain('no en paquetes: Caja = 12.');
  await save(page);
  // Discount and tax were never touched in the form and must survive saving. So must the
  // presentation and the cost of the first line, while the second has those of the single piece.
  expect((await owner.get(`${PATH}/${quotation_id}`)).body.data).toMatchObject({
    discount: 300,
    tax: 100,
    total_amount: 9800,
    items: [
      { presentation_id, cost_price: 7000 },
      { presentation_id: null, unit_price: 1000, cost_price: 600 },
    ],
  });

  // Converting was blocked before; with the deleted product and client gone from the quotation it
  // goes through, paid in cash for the full 9800.
  await press(page, 'Convertir a venta');
  await page.getByLabel('Pago').selectOption('Efectivo');
  await page.getByText('El total entra a la caja abierta').waitFor();
  await press(page, 'Convertir');
  await waitForClosedDialog(page);
  const [sale] = (await owner.get('/api/pos-sales')).body.data;
  expect(sale).toMatchObject({ client: null, payment_status: 'PAID', payments: [{ amount: 9800 }] });
});

test('a deleted presentation in a quotation is replaced when its product is selected again', async () => {
  const { owner, company_id, products } = await anOpenShop({ products: [{ name: 'Arroz', price: 1000 }] });
  const [product_id = 0] = products;
  const presentation = { company_id, product_id, name: 'Caja', equivalence_units: 12 };
  const { presentation_id } = await ProductPresentation.create(presentation);
  const items = [{ product_id, presentation_id, unit_price: 9000 }];
  const { quotation_id } = (await owner.post(PATH, { items })).body.data;
  const piece = { name: 'Unidad', equivalence_units: 1, sale_price: 1000 };
  // The list that is sent has no "Caja", so the presentation in the quotation disappears while its
  // product stays. The form treats the line as gone all the same.
  await owner.put('/api/product-presentations/bulk', { product_id, presentations: [piece] });
  const page = await visit('/quotations', { person: owner });
  await press(page, 'Editar');
  await page.getByText('Ya no está en el catálogo. Elige otro o quita la línea.').waitFor();
  // Choosing the same product is enough here, because its old presentation cannot be kept. The
  // price goes from 9000 to the 1000 of the single piece.
  await searchAndChoose(page, 'Línea 1 · Producto o servicio', 'Arroz');
  await page.getByLabel('Resumen').getByText('$ 1.000').last().waitFor();
  await save(page);
  const { data } = (await owner.get(`${PATH}/${quotation_id}`)).body;
  expect(data.items).toMatchObject([{ presentation_id: null, is_gone: false }]);
});

test('a seller without the right to give credit reads so and sells nothing, and a terminal where she has it is preselected', async () => {
  const shop = await anOpenShop();
  const { owner, terminal_id, location_id, client_id, products } = shop;
  // There is no permission to update quotations in this list, which is why no edit button may
  // appear later on.
  const permissions = ['quotations.read', 'quotations.convert', 'locations.read', 'posTerminals.read'];
  await owner.post('/api/roles', { name: 'vendedor', permissions: [...permissions, 'posTerminals.readAll'] });
  const seller = await aColleague(owner, 'vendedor');
  // The grant on this terminal covers opening a session and nothing about credit. A quotation with
  // a client is converted on credit by default, so the server refuses it there.
  const grants = [{ user_id: seller.user.user_id, actions: ['session.open'] }];
  await owner.put('/api/pos-cash/terminals/access-grants', { terminal_id, grants });
  await owner.post(PATH, { client_id, items: [{ product_id: products[0] }] });
  // This location is first in the alphabet, but has no terminal.
  await owner.post('/api/locations', { name: 'Bodega' });

  const page = await visit('/quotations', { person: seller });
  await press(page, 'Convertir a venta');
  expect(await page.getByRole('button', { name: 'Editar' }).count()).toBe(0);
  await press(page, 'Convertir');
  await page.getByText('No tienes permiso para realizar esta acción en esta terminal').first().waitFor();
  // The refusal must leave the quotation as it was, still a draft that can be converted.
  expect((await owner.get(PATH)).body.data).toMatchObject([{ status: 'draft' }]);

  // The new terminal has no grants of its own, and there the seller may sell on credit. The test
  // selects no terminal after reloading, so a sale at "Mostrador" proves that it was preselected.
  await owner.post('/api/pos-terminals', { location_id, terminal_name: 'Mostrador' });
  await page.reload();
  await press(page, 'Convertir a venta');
  await press(page, 'Convertir');
  await page.getByText('Cotización convertida').first().waitFor();
  expect((await owner.get('/api/pos-sales')).body.data).toMatchObject([
    { terminal: { terminal_name: 'Mostrador' }, payment_status: 'PENDING' },
  ]);
});

test.each([
  { where: 'at a terminal', payment: 'Efectivo', stored: 'PAID' },
  { where: 'at a location without terminals', payment: 'Queda por cobrar', stored: 'PENDING' },
])('without a client, the user chooses how a quotation is paid $where', async ({ payment, stored }) => {
  // The shop with an open register serves the paid case, the one without it the pending case.
  const shop = stored === 'PAID' ? await anOpenShop() : await aShop();
  const { owner, products } = shop;
  await owner.post(PATH, { items: [{ product_id: products[0] }] });
  const page = await visit('/quotations', { person: owner });
  await press(page, 'Convertir a venta');
  await page.getByText('elige cómo se paga').waitFor();
  // Without a client there is no debtor to fall back on, so nothing is preselected and converting
  // stays blocked until a payment is chosen.
  expect(await page.getByRole('button', { name: 'Convertir', exact: true }).isDisabled()).toBe(true);
  await page.getByLabel('Pago').selectOption(payment);
  await press(page, 'Convertir');
  await waitForClosedDialog(page);
  expect((await owner.get('/api/pos-sales')).body.data).toMatchObject([{ payment_status: stored }]);
});

test('a terminal that is deleted during the conversion of a quotation is not silently replaced by another one', async () => {
  const { owner, location_id, client_id, products } = await anOpenShop();
  const { body } = await owner.post('/api/pos-terminals', { location_id, terminal_name: 'Mostrador' });
  await owner.post(PATH, { client_id, items: [{ product_id: products[0] }] });
  const page = await visit('/quotations', { person: owner });
  await press(page, 'Convertir a venta');
  const terminal = page.getByLabel('Terminal');
  await terminal.selectOption('Mostrador');
  // Deleted while the dialog still offers it and has it selected, so the next press sends a
  // terminal that no longer exists.
  await owner.delete(`/api/pos-terminals/${body.data.terminal_id}`);
  await press(page, 'Convertir');
  // The selection is reset after the server has answered, hence the poll. It must fall back to the
  // placeholder and not to "Caja 1", because the sale would then land in a register that nobody
  // chose.
  await expect.poll(() => terminal.locator('option:checked').innerText()).toBe('Selecciona terminal');
  expect(await page.getByRole('button', { name: 'Convertir', exact: true }).isDisabled()).toBe(true);
  await terminal.selectOption('Caja 1');
  await press(page, 'Convertir');
  await waitForClosedDialog(page);
});

test('the quotation form is offered only to users who can complete it, and says what the shop still lacks', async () => {
  // An owner without a shop: no clients and no products exist yet, which the second half of the
  // test relies on.
  const owner = await anOwner();
  await owner.post('/api/roles', {
    name: 'cotizador',
    permissions: ['quotations.read', 'quotations.create'],
  });
  const seller = await visit('/quotations', { person: await aColleague(owner, 'cotizador') });
  await seller.getByText('necesitas ver clientes y productos').waitFor();
  await seller.getByText('Para convertirlas en ventas necesitas ese permiso').waitFor();
  // Counting follows the two waits above, since a count of zero would also be true of a page that
  // has not loaded.
  expect(await seller.getByRole('button', { name: 'Nueva cotización' }).count()).toBe(0);

  const page = await visit('/quotations', { person: owner });
  await page.getByRole('button', { name: 'Nueva cotización' }).first().click();
  const form = page.getByRole('dialog');
  await form.getByText('Aún no tienes clientes').waitFor();
  expect(await findAccessibilityViolations(page)).toEqual([]);
  expect(await form.getByRole('button', { name: 'Guardar cotización' }).isDisabled()).toBe(true);
  // The hint is a way out of the form: the link leads to the page where the missing products can
  // be added.
  await form.getByRole('link', { name: 'Productos' }).click();
  await page.waitForURL('**/products');
});
