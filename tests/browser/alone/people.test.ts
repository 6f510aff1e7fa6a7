/*
 * Drives the screens for roles, users and the profile in a real browser, then reads the outcome
 * back through the API or the page. One shop and its owner are created when the module loads, and
 * the tests share them, so a role made in one test must not clash with the names another test
 * relies on. The small helpers find controls by their visible Spanish labels, so a changed label
 * breaks a test just as a changed behaviour does.
 */
import type { Page } from 'playwright-core';
import { expect, test } from 'vitest';
import { Role } from '../../../server/model/access/role.ts';
import { findAccessibilityViolations } from '../../support/browser.ts';
import { aColleague, type Person } from '../../support/server.ts';
import { anOpenShop } from '../../support/shop.ts';
import { visit } from '../../support/visit.ts';

/** The first registered company administers the server. */
const shop = await anOpenShop({ products: [{ name: 'Arroz', price: 1000 }] });
const { owner } = shop;

/**
 * With several matches the last one in the document wins, for example a button in an open dialog
 * rather than its namesake on the page behind. `exact` counts for strings only; a regular
 * expression decides for itself how much it matches.
 */
const press = (page: Page, name: string | RegExp) =>
  page.getByRole('button', { name, exact: true }).last().click();
const fill = (page: Page, label: string, text: string) =>
  page.getByLabel(label, { exact: true }).last().fill(text);
/**
 * There is no `last()` here, so the text must single out one row: two matching rows make the click
 * fail instead of changing the wrong role.
 */
const pressAt = (page: Page, row: string, name: string) =>
  page.getByRole('row').filter({ hasText: row }).getByRole('button', { name, exact: true }).click();

/** Submits the form and waits until its dialog has closed. */
async function save(page: Page, name: string) {
  // A form that the server or its own checks refuse keeps its dialog open, so the wait below times
  // out and the test fails here, not at a later expectation.
  await press(page, name);
  await page.getByRole('dialog').waitFor({ state: 'hidden' });
}

async function permissionsOf({ get }: Person, role: string): Promise<string[]> {
  // Takes the first hit of the search, so the term must be specific enough to put the wanted role
  // on top. Without any hit the next line throws.
  const { body } = await get(`/api/roles?search=${role}`);
  return body.data[0].permissions.map(({ name }: { name: string }) => name);
}

test('a new cashier has exactly the permissions that the owner selected', async () => {
  // More roles than one page of the list: all of them can be assigned.
  const { company_id } = shop;
  await Role.createMany(
    Array.from({ length: 110 }, (_, index) => ({ name: `ayudante ${index}`, company_id })),
  );
  const page = await visit('/roles', { person: owner, bypassCSP: true });
  await press(page, 'Añadir Rol');
  await fill(page, 'Nombre del Rol *', 'Mostrador');
  await page.getByLabel('Ventas · Crear').check();
  // The filter leaves only the permissions of one route on the screen. The sales box checked
  // before it must still be saved, which is why two permissions are expected below.
  await page.getByLabel('Buscar módulo, acción o ruta').fill('/categories');
  await page.getByLabel('Categorías · Ver').check();
  expect(await findAccessibilityViolations(page)).toEqual([]);
  await save(page, 'Crear Rol');
  expect(await permissionsOf(owner, 'mostrador')).toEqual(['categories.read', 'posOrders.create']);

  const data = { primary_url: 'http://192.168.1.20:3005' };
  // A fixed answer replaces the real network lookup, so the QR picture does not depend on the
  // machine that runs the test.
  await page.route('**/api/network/workspace', route => route.fulfill({ json: { success: true, data } }));
  await page.getByRole('link', { name: 'Usuarios' }).click();
  await page.getByAltText('QR para unirse a la red de trabajo').waitFor();
  await press(page, 'Añadir Usuario');
  await press(page, 'Crear Usuario');
  // An empty form marks its four required fields, the same four that are filled next. `count()`
  // does not wait by itself, so it is polled.
  await expect.poll(() => page.getByText('Este campo es obligatorio').count()).toBe(4);
  await fill(page, 'Nombre de Usuario *', 'luz');
  await fill(page, 'Correo Electrónico *', 'luz@shop.co');
  await fill(page, 'Nombre Completo *', 'Luz Marina');
  // The space at the end is deliberate. The same text is typed at the sign-in below, which fails
  // if only one of the two forms trims it.
  await fill(page, 'Contraseña *', 'secreto 1 ');
  const warning = page.getByText('Sin rol, esta persona no podrá hacer nada.');
  await warning.waitFor();
  // The cashier role is chosen only to read its description; the role that gets saved is the next
  // choice.
  await page.getByLabel('Rol', { exact: true }).selectOption('cashier');
  await page.getByText('Cajero: vende y maneja la caja.').waitFor();
  await page.getByLabel('Rol', { exact: true }).selectOption('mostrador');
  await warning.waitFor({ state: 'detached' });
  await page.getByLabel('Puntos visibles').selectOption('Counter');
  expect(await findAccessibilityViolations(page)).toEqual([]);
  await save(page, 'Crear Usuario');
  await page.getByRole('row').filter({ hasText: 'Luz Marina' }).getByText('mostrador').waitFor();

  await press(page, 'Cerrar Sesión');
  await fill(page, 'Correo Electrónico', 'luz@shop.co');
  await fill(page, 'Contraseña', 'secreto 1 ');
  await press(page, 'Iniciar Sesión');
  await page.getByRole('heading', { name: 'Gestión de Terminales POS' }).waitFor();
  // `allTextContents()` reads whatever is there at once, so the heading has to be awaited first.
  // The full list is compared: a link too many fails as well as one too few.
  const menu = page.getByRole('navigation').getByRole('link');
  expect(await menu.allTextContents()).toEqual([
    'Terminales POS',
    'Pedidos POS',
    'Cuentas fiadas',
    'Categorías',
  ]);
  await page.goto('/categories');
  await page.getByRole('heading', { name: 'Gestión de Categorías' }).waitFor();
  // The role may read categories but not create them. The heading above proves that the screen is
  // drawn, so a count of zero means the button is absent rather than late.
  expect(await page.getByRole('button', { name: 'Añadir Categoría' }).count()).toBe(0);

  await page.goto(`/pos-sale/${shop.terminal_id}`);
  await press(page, /Arroz/);
  await press(page, /^Cobrar pedido/);
  await press(page, /^Cobrar \$/);
  // The exact name separates this last button from "Cobrar pedido" and "Cobrar $…", which were
  // pressed before it.
  await press(page, 'Cobrar');
  await page.getByRole('article').waitFor();
  const { body } = await owner.get('/api/pos-sales');
  // An array in `toMatchObject` must also agree in length, so this proves a single sale of 1000,
  // one Arroz, booked under the new cashier.
  expect(body.data).toMatchObject([{ total_amount: 1000, cashier: { full_name: 'Luz Marina' } }]);
});

test('typing "admin" as part of a longer role name keeps the selected permissions', async () => {
  const page = await visit('/roles', { person: owner });
  await press(page, 'Añadir Rol');
  await page.getByLabel('Productos · Ver').check();
  const name = page.getByLabel('Nombre del Rol *');
  // Keys are sent one by one so that the field really holds "admin" for a moment, which checks and
  // locks every box. `fill` with the longer name would skip that state.
  await name.pressSequentially('admin');
  await page.getByText('Los permisos quedan bloqueados').waitFor();
  expect(await page.getByLabel('Usuarios · Eliminar').isChecked()).toBe(true);
  await name.pressSequentially('istrador');
  // Of the 109 boxes only "Productos · Ver" is selected again: the choice made before the lock has
  // come back.
  await page.getByText('1/109 Permisos').waitFor();
  await save(page, 'Crear Rol');
  expect(await permissionsOf(owner, 'administrador')).toEqual(['products.read']);
});

test('renaming a role with full access keeps its permissions', async () => {
  // The role is created without a list of permissions, and the form then shows all 109 boxes as
  // selected.
  await owner.post('/api/roles', { name: 'maestro' });
  const page = await visit('/roles', { person: owner });
  await pressAt(page, 'maestro', 'Editar');
  await fill(page, 'Nombre del Rol *', 'encargado');
  await page.getByText('109/109 Permisos').waitFor();
  await page.getByLabel('Usuarios · Eliminar').uncheck();
  await save(page, 'Actualizar Rol');
  const permissions = await permissionsOf(owner, 'encargado');
  // One box of 109 was cleared, yet 115 names are stored: the list on the server is longer than
  // the one in the form, so the two numbers have to be kept up separately.
  expect(permissions).toHaveLength(115);
  expect(permissions).not.toContain('users.delete');

  await page.getByLabel('Buscar roles...').fill('cashier');
  await pressAt(page, 'cashier', 'Editar');
  await page.getByText('vuelven cada vez que arranca el servidor').waitFor();
  // The new name is typed but not saved. The last test still needs a role called "cashier" for its
  // colleague.
  await fill(page, 'Nombre del Rol *', 'cajero');
  await page.getByText('verán todas las pantallas que sus permisos abren').waitFor();
});

test('a permission cleared by mistake can be selected again before saving, even by users who lack it', async () => {
  const permissions = ['read', 'create', 'update', 'delete'].map(action => `posOrders.${action}`);
  await owner.post('/api/roles', { name: 'vendedora', permissions });
  await owner.post('/api/roles', { name: 'jefa', permissions: ['roles.read', 'roles.update'] });
  // This user may read and change roles but holds no `posOrders` permission herself, which decides
  // what she can give back after saving.
  const page = await visit('/roles', { person: await aColleague(owner, 'jefa') });
  const edit = async () => {
    await page.getByLabel('Buscar roles...').fill('vendedora');
    await pressAt(page, 'vendedora', 'Editar');
  };
  const sell = page.getByLabel('Ventas · Crear');
  // The lookahead rejects "Ventas · Crear" and its siblings, which leaves the box that stands for
  // the whole group.
  const resource = page.getByRole('checkbox', { name: /^Ventas(?! ·)/ });
  // `indeterminate` is a property of the element without an attribute in the page, so it has to be
  // read inside the browser.
  const isMixed = () => resource.evaluate((box: HTMLInputElement) => box.indeterminate);
  await edit();
  await sell.uncheck();
  expect(await isMixed()).toBe(true);
  await sell.check();
  expect([await isMixed(), await resource.isChecked()]).toEqual([false, true]);
  await resource.uncheck();
  await resource.check();
  await page.getByLabel('Ventas · Eliminar').uncheck();
  await save(page, 'Actualizar Rol');
  expect(await permissionsOf(owner, 'vendedora')).toEqual([
    'posOrders.create',
    'posOrders.read',
    'posOrders.update',
  ]);

  await edit();
  // Before saving, the role still had this permission and it could be selected again. Now the role
  // has lost it and the user lacks it too, so the box is locked.
  expect(await page.getByLabel('Ventas · Eliminar').isDisabled()).toBe(true);
  expect([await isMixed(), await resource.isChecked()]).toEqual([true, false]);
  // Three of four are selected and the fourth is locked, so the group cannot become complete and
  // the click clears it. `check()` would fail here, because it demands a checked box afterwards.
  await resource.click();
  expect([await isMixed(), await sell.isChecked()]).toEqual([false, false]);
});

test('a changed user name appears immediately, and a list that fails to load is not shown as empty', async () => {
  const page = await visit('/profile', { person: owner });
  await press(page, 'Editar Perfil');
  await fill(page, 'Nombre Completo *', 'Ana Ruiz');
  await save(page, 'Actualizar Perfil');
  await page.getByText('Bienvenido/a, Ana Ruiz').waitFor();

  // Aborting imitates a broken connection, not an empty answer. The list must report the failure,
  // and the count of zero below is read only after that message is shown.
  await page.route('**/api/users?*', route => route.abort());
  await page.getByRole('link', { name: 'Usuarios' }).click();
  await page.getByText('No pudimos cargar los datos').waitFor();
  expect(await page.getByText('No se encontraron usuarios').count()).toBe(0);
  await page.unroute('**/api/users?*');
  await press(page, 'Intentar de nuevo');
  await page.getByLabel('Buscar usuarios...').fill('ana ru');
  await page.getByText('1 usuario').waitFor();
});

test('after a change of the own password, the session can still be renewed', async () => {
  const page = await visit('/profile', { person: await aColleague(owner, 'cashier') });
  // The reload is needed so that the page sets its timers under the installed clock; only those
  // can be moved forward.
  await page.clock.install();
  await page.reload();
  await press(page, 'Cambiar Contraseña');
  await fill(page, 'Contraseña Actual', 'secret-1');
  await fill(page, 'Nueva Contraseña', 'secreto-2');
  await fill(page, 'Confirmar Nueva Contraseña', 'secreto-2');
  await save(page, 'Actualizar Contraseña');
  // The wait starts before the clock jumps, otherwise the response could arrive unnoticed.
  const refreshed = page.waitForResponse('**/api/auth/refresh');
  await page.clock.fastForward('13:00:00');
  expect((await refreshed).status()).toBe(200);
});
