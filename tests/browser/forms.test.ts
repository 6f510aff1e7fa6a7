/*
 * Checks that forms keep what was typed when input is wrong, a save is refused or the stored
 * record changes meanwhile. A typical test opens a form in the browser, plays the colleague by
 * calling the API through `owner`, saves, and reads the record back through the API. All tests
 * share one shop and the records created at module level, so changes carry over from one test to
 * the next. Rows that need a certain start restore it in `before`.
 */
import type { Page } from 'playwright-core';
import { expect, test } from 'vitest';
import { Role } from '../../server/model/access/role.ts';
import { SETUP } from '../support/invoicing.ts';
import { aShop } from '../support/shop.ts';
import { visit } from '../support/visit.ts';
import { pauseBetweenPresses, returnToWindow } from '../support/waiter.ts';

/**
 * Awaited at module level, because the tables of `test.each` use these ids before any test runs.
 */
const { owner, company_id, location_id, cash, card, products } = await aShop();
// No permissions are given, which is what the warning in the user form is about.
await Role.create({ name: 'ayudante', company_id });

test('the user form warns of a role without permissions, and of a cashier without a location', async () => {
  const page = await visit('/users', { person: owner });
  await page.getByRole('button', { name: 'Añadir Usuario' }).click();
  const role = page.getByLabel('Rol', { exact: true });
  const warning = page.getByText('El rol ayudante no tiene permisos');
  await role.selectOption('ayudante');
  await warning.waitFor();
  await role.selectOption('cashier');
  await warning.waitFor({ state: 'detached' });
  const noTill = page.getByText('esta persona no verá ninguna caja');
  await noTill.waitFor();
  await page.getByLabel('Puntos visibles').selectOption('Counter');
  await noTill.waitFor({ state: 'detached' });
});

test('a code that another product has is marked in its field, in both languages', async () => {
  await owner.post('/api/products', { name: 'Arroz', sku: 'ARR-1' });
  const page = await visit('/products', { person: owner });
  // The passes depend on each other: the first runs in Spanish, and its last two lines switch the
  // page to English for the second.
  for (const [add, name, code, save, fault] of [
    ['Añadir Producto', 'Nombre del producto *', 'SKU o codigo', 'Crear Producto', 'SKU Duplicado'],
    ['Add Product', 'Product name *', 'SKU or code', 'Create Product', 'Duplicate SKU'],
  ] as const) {
    await page.getByRole('button', { name: add }).first().click();
    await page.getByLabel(name).fill('Frijol');
    await page.getByLabel(code).fill('ARR-1');
    await page.getByRole('button', { name: save }).click();
    await expect.poll(() => page.getByLabel(code).getAttribute('aria-invalid')).toBe('true');
    await page.getByRole('dialog').getByText(fault).waitFor();
    // Combining both locators waits until the field with the duplicate code itself has the focus.
    await page.getByLabel(code).and(page.locator(':focus')).waitFor();
    await page.evaluate(() => localStorage.setItem('language', 'en'));
    await page.reload();
  }
});

test.each([
  {
    form: 'a client',
    screen: '/clients',
    open: (page: Page) => page.getByRole('button', { name: 'Añadir Cliente' }).first().click(),
    name: 'Nombre del Cliente *',
    save: 'Crear Cliente',
    max: 20,
  },
  { form: 'the company', screen: '/organization-settings', save: 'Guardar Cambios', max: 50 },
])('two telephone numbers too long for $form stay as typed, and are not stored truncated', async form => {
  const { screen, open, name, save, max } = form;
  const page = await visit(screen, { person: owner });
  // The company has no `open` and no `name`, because its form is the screen itself.
  await open?.(page);
  if (name) await page.getByLabel(name).fill('Don Luis');
  const phone = page.getByLabel('Teléfono', { exact: true });
  // The pattern has 15 characters, so four copies are enough for both limits. With a limit of 20
  // the result is '300 123 4567 / 300 1', which is exactly as long as allowed.
  const numbers = '300 123 4567 / '.repeat(4).slice(0, max);
  await phone.fill(numbers);
  expect(await phone.getAttribute('aria-invalid')).toBeNull();
  await phone.press('End');
  // `insertText` puts both characters in at once without key events, much like a paste. They
  // exceed the limit by two, and the field has to keep them instead of cutting them off.
  await page.keyboard.insertText('99');
  const fault = page.getByRole('alert').filter({ hasText: `como máximo ${max} caracteres` });
  await fault.waitFor();
  expect(await phone.inputValue()).toBe(`${numbers}99`);

  const changes: string[] = [];
  // Notes each request other than GET from here on, so the later check can show that the refused
  // save sent nothing.
  page.on('request', request => request.method() !== 'GET' && changes.push(request.method()));
  await page.getByRole('button', { name: save, exact: true }).click();
  // The refused save has to lead the user back to the field at fault.
  await expect.poll(() => phone.evaluate(field => field === document.activeElement)).toBe(true);
  // Two presses remove the '99', which brings the text back to the permitted length.
  await phone.press('Backspace');
  await phone.press('Backspace');
  await fault.waitFor({ state: 'detached' });
  expect(changes).toEqual([]);
  // Starts to listen before Enter is pressed, since the request could otherwise be gone already.
  const stored = page.waitForRequest(request => request.method() !== 'GET');
  await phone.press('Enter');
  expect((await stored).postDataJSON()).toMatchObject({ phone: numbers.trim() });
});

test.each([
  {
    record: 'a category',
    path: '/api/categories',
    key: 'category_id',
    screen: '/products',
    add: 'Añadir Producto',
    values: { 'Nombre del producto *': 'Panela' },
    field: 'Categoria',
    save: 'Crear Producto',
  },
  {
    record: 'a place',
    path: '/api/locations',
    key: 'location_id',
    screen: '/users',
    add: 'Añadir Usuario',
    values: {
      'Nombre de Usuario *': 'pepe',
      'Correo Electrónico *': 'pepe@tienda.example',
      'Nombre Completo *': 'Pepe Rojas',
      'Contraseña *': 'secreto-1',
    },
    field: 'Puntos visibles',
    save: 'Crear Usuario',
  },
])('a form can be stored although a colleague has deleted $record in the meantime', async form => {
  const { path, key, screen, add, values, field, save } = form;
  const { body } = await owner.post(path, { name: 'Granos' });
  const page = await visit(screen, { person: owner });
  await page.getByRole('button', { name: add }).first().click();
  for (const [label, text] of Object.entries(values))
    await page.getByLabel(label, { exact: true }).fill(text);
  await page.getByLabel(field).selectOption('Granos');
  // Deletes the record while the open form still has it selected.
  await owner.delete(`${path}/${body.data[key]}`);
  await returnToWindow(page);
  // Saving has to wait until the choice is gone from the form; an earlier save could still send
  // the deleted id.
  await page.getByLabel(field).getByText('Granos').waitFor({ state: 'detached' });
  await page.getByRole('button', { name: save }).click();
  // The dialog closes once the form has been stored, so its disappearance is the proof of success.
  await page.getByRole('dialog').waitFor({ state: 'detached' });
});

/**
 * Creates a record and returns its own API path, so the tests can read and change it without
 * knowing its id. `key` is the name of the id in the answer.
 */
const keyOf = async (path: string, record: object, key: string): Promise<string> =>
  `${path}/${(await owner.post(path, record)).body.data[key]}`;

const registers = [{ name: 'Cajón', payment_method_ids: [cash] }];
const terminal = { location_id, terminal_name: 'Caja 1', registers };
const offer = { product_id: products[0], quantity: 2, unit_price: 900 };
const role = { name: 'mostrador', permissions: ['products.read'] };
const QUOTATION = await keyOf('/api/quotations', { items: [offer] }, 'quotation_id');
const ROLE = await keyOf('/api/roles', role, 'role_id');
const TERMINAL = await keyOf('/api/pos-cash/terminals', terminal, 'terminal_id');
const COMPANY = `/api/companies/${company_id}`;

// In each row `work` and `meanwhile` change different parts of the same record, so both can and
// must survive. `shown` is a field that the user has not touched, with the colleague's value. The
// two empty objects in `permissions` check only the number: the one the role had and the one just
// ticked.
test.each([
  {
    record: 'a role',
    path: ROLE,
    screen: '/roles',
    save: 'Actualizar Rol',
    work: (page: Page) => page.getByLabel('Ventas · Crear').check(),
    meanwhile: { description: 'Por la tarde' },
    shown: ['Descripción', 'Por la tarde'],
    stored: { description: 'Por la tarde', permissions: [{}, {}] },
  },
  {
    record: 'a quotation',
    path: QUOTATION,
    screen: '/quotations',
    save: 'Guardar cotización',
    work: (page: Page) => page.getByLabel('Términos').fill('Pago de contado'),
    meanwhile: { items: [{ ...offer, quantity: 5 }] },
    shown: ['Línea 1 · Cantidad', '5'],
    stored: { terms: 'Pago de contado', items: [{ quantity: 5, unit_price: 900 }] },
  },
  {
    record: 'a terminal',
    path: TERMINAL,
    screen: '/pos-terminals',
    save: 'Guardar',
    work: (page: Page) => page.getByLabel('Nombre de caja *').fill('Cajón del fondo'),
    meanwhile: { terminal_name: 'Caja de la entrada' },
    shown: ['Nombre del Terminal *', 'Caja de la entrada'],
    stored: { terminal_name: 'Caja de la entrada', registers: [{ name: 'Cajón del fondo' }] },
  },
  {
    record: 'the company',
    path: COMPANY,
    screen: '/organization-settings',
    save: 'Guardar Cambios',
    work: (page: Page) => page.getByLabel('Dirección').fill('Calle 10'),
    meanwhile: { phone: '300 123' },
    shown: ['Teléfono', '300 123'],
    stored: { phone: '300 123', address: 'Calle 10' },
  },
])('a refused change of $record loses neither what was typed nor what a colleague has stored', async form => {
  const { path, screen, save, work, meanwhile, shown, stored } = form;
  const page = await visit(screen, { person: owner });
  if (screen !== '/organization-settings') await page.getByRole('button', { name: 'Editar' }).first().click();
  await work(page);
  // The colleague stores after the user has typed, so the form holds unsaved input when the new
  // data arrives.
  await owner.put(path, meanwhile);
  await returnToWindow(page);
  const [field = '', value] = shown;
  // Waits for the colleague's value to appear in the open form. Only then does the test save.
  await expect.poll(() => page.getByLabel(field, { exact: true }).inputValue()).toBe(value);
  // Refuses only the PUT. Other requests to this path go on to the server, so the form can still
  // read its record.
  await page.route(`**${path}`, route =>
    route.request().method() === 'PUT'
      ? route.fulfill({ status: 400, json: { success: false, message: 'Hoy no' } })
      : route.fallback(),
  );
  const button = page.getByRole('button', { name: save, exact: true });
  await button.click();
  await page.getByText('Hoy no').waitFor();
  // Lets the second save through to the server. It has to contain the user's input without
  // anything being typed again.
  await page.unroute(`**${path}`);
  await pauseBetweenPresses(page);
  await button.click();
  await expect.poll(async () => (await owner.get(path)).body.data).toMatchObject(stored);
});

const press = (page: Page, name: string) => page.getByRole('button', { name, exact: true }).last().click();
/**
 * Takes label and text first and the page later, so a row of the table can hold the result as its
 * `work`.
 */
const write = (label: string, text: string) => (page: Page) =>
  page.getByLabel(label, { exact: true }).last().fill(text);
const SETTINGS = '/organization-settings';
const INVOICING = '/api/dian/configuration';
const PRESENTATIONS = '/api/product-presentations';

// Unlike in the table above, the page is not told of the colleague's change before it saves. The
// form still shows old values, and storing them along with the correction would undo the
// colleague's work.
test.each([
  {
    record: 'electronic invoicing',
    before: () => owner.put(INVOICING, SETUP),
    screen: SETTINGS,
    open: (page: Page) => page.getByRole('tab', { name: 'Facturación' }).click(),
    work: write('Codigo postal', '050002'),
    meanwhile: () => owner.put(INVOICING, { environment: 'PRODUCTION', resolution_number: '18764000001' }),
    save: 'Guardar',
    path: INVOICING,
    stored: { postal_code: '050002', environment: 'PRODUCTION', resolution_number: '18764000001' },
  },
  {
    record: 'the company',
    screen: SETTINGS,
    work: write('Dirección', 'Carrera 7'),
    meanwhile: () => owner.put(COMPANY, { name: 'Doña Rosa', timezone: 'America/Lima' }),
    save: 'Guardar Cambios',
    path: COMPANY,
    stored: { address: 'Carrera 7', name: 'Doña Rosa', timezone: 'America/Lima' },
  },
  {
    record: 'how a product is sold',
    screen: '/products',
    open: (page: Page) => press(page, 'Presentaciones'),
    work: write('Código de barras', '770'),
    // The colleague changes the price of the product, not its presentation. The saved presentation
    // has to carry the new 4000 next to the typed barcode.
    meanwhile: () => owner.put(`/api/products/${products[0]}`, { selling_price: 4000 }),
    save: 'Guardar presentaciones',
    path: `${PRESENTATIONS}/by-product/${products[0]}`,
    stored: [{ barcode: '770', sale_price: 4000 }],
  },
  {
    record: 'a role',
    before: () => owner.put(ROLE, { permissions: ['products.read', 'clients.read'] }),
    screen: '/roles',
    open: (page: Page) => page.getByRole('button', { name: 'Editar' }).first().click(),
    work: (page: Page) => page.getByLabel('Proveedores · Ver').check(),
    // The colleague withdraws 'products.read' while the user adds 'suppliers.read'. Of the two
    // permissions set in `before`, only 'clients.read' may remain, so the expected list has two
    // entries and not three.
    meanwhile: () => owner.put(ROLE, { permissions: ['clients.read'] }),
    save: 'Actualizar Rol',
    path: ROLE,
    stored: { permissions: [{ name: 'clients.read' }, { name: 'suppliers.read' }] },
  },
  {
    record: 'a terminal',
    // Gives the register its first name and its single payment method back, since the earlier test
    // on refused changes renamed it.
    before: () => owner.put(TERMINAL, { registers }),
    screen: '/pos-terminals',
    open: (page: Page) => press(page, 'Editar'),
    work: write('Nombre de caja *', 'Gaveta'),
    // Changes the same register that the user is renaming. The result has to combine both: the new
    // name 'Gaveta' and the two payment methods.
    meanwhile: () =>
      owner.put(TERMINAL, { registers: [{ name: 'Cajón', payment_method_ids: [cash, card] }] }),
    save: 'Guardar',
    path: TERMINAL,
    stored: { registers: [{ name: 'Gaveta', payment_method_ids: [cash, card] }] },
  },
])('a correction of $record leaves what a colleague has changed meanwhile', async form => {
  const { before, screen, open, work, meanwhile, save, path, stored } = form;
  // Has to happen before the visit, so that the form loads this state and not what earlier tests
  // have left.
  await before?.();
  const page = await visit(screen, { person: owner });
  await open?.(page);
  await work(page);
  await meanwhile();
  await press(page, save);
  await expect.poll(async () => (await owner.get(path)).body.data).toMatchObject(stored);
});

test.each([
  {
    form: 'a product',
    screen: '/products',
    open: (page: Page) => press(page, 'Editar'),
    field: 'Precio de venta',
    save: 'Actualizar Producto',
    path: `/api/products/${products[0]}`,
    stored: { selling_price: 950 },
  },
  {
    form: 'the company',
    screen: SETTINGS,
    field: 'Teléfono',
    save: 'Guardar Cambios',
    path: COMPANY,
    stored: { phone: '950' },
  },
])(
  'while $form is being saved it cannot be changed, and after a refusal Enter saves it again',
  async form => {
    const { screen, open, field, save, path, stored } = form;
    const page = await visit(screen, { person: owner });
    await open?.(page);
    const amount = page.getByLabel(field, { exact: true });
    const button = page.getByRole('button', { name: save, exact: true });
    await amount.fill('950');
    const corrected: string[] = [];
    await page.route(`**${path}`, async route => {
      if (route.request().method() !== 'PUT') return route.fallback();
      // The save stays unanswered while this handler runs, so the field can be examined in the
      // middle of it.
      await amount.and(page.locator(':disabled')).waitFor();
      // A field that still accepted input would now contain '9500' instead of '950'.
      await page.keyboard.type('0');
      corrected.push(await amount.inputValue());
      // Numbers the refusals, so that the message of the second cannot be confused with that of
      // the first.
      await route.fulfill({ status: 400, json: { success: false, message: `No ${corrected.length}` } });
    });
    await button.click();
    await page.getByText('No 1').waitFor();
    // After a refusal the focus returns to where the save began: to the button after a click, and
    // to the field after Enter.
    await button.and(page.locator(':focus')).waitFor();
    await amount.press('Enter');
    await page.getByText('No 2').waitFor();
    await amount.and(page.locator(':focus')).waitFor();
    await page.unroute(`**${path}`);
    // Goes to whatever has the focus. The third save works only because the focus is back in the
    // field.
    await page.keyboard.press('Enter');
    await expect.poll(async () => (await owner.get(path)).body.data).toMatchObject(stored);
    // Two refused saves, and neither let the typed '0' in. The third is not recorded, because the
    // route has been removed.
    expect(corrected).toEqual(['950', '950']);
  },
);

test('a price or date can be typed to the end while a colleague changes the line above', async () => {
  // Starts from two equal lines, whatever earlier tests have stored in this quotation.
  await owner.put(QUOTATION, { items: [offer, offer] });
  const page = await visit('/quotations', { person: owner });
  // Changes the second line as a colleague would, and returns only when the open form shows the
  // new quantity.
  const change = async (quantity: number) => {
    await owner.put(QUOTATION, { items: [offer, { ...offer, quantity }] });
    await returnToWindow(page);
    await expect.poll(() => page.getByLabel('Línea 2 · Cantidad').inputValue()).toBe(`${quantity}`);
  };
  await press(page, 'Editar');
  // The second button is below the lines.
  await page.getByRole('button', { name: 'Agregar', exact: true }).nth(1).click();
  await write('Línea 3 · Precio', '2')(page);
  await change(5);
  // Continues in the field where '2' was typed before the change. The result is 25000 only if
  // text, focus and cursor have all survived the update.
  await page.keyboard.type('5000', { delay: 100 });
  expect(await page.getByLabel('Línea 3 · Precio').inputValue()).toBe('25000');
  const date = page.getByLabel('Válida hasta');
  await date.focus();
  // Fills month and day but not yet the year. An unfinished date field has the value '', so a page
  // that wrote this value back would erase the typed parts.
  await page.keyboard.type('1231', { delay: 100 });
  await change(6);
  // The year completes the same entry after the update, which makes 2030-12-31.
  await page.keyboard.type('2030', { delay: 100 });
  expect(await date.inputValue()).toBe('2030-12-31');
});
