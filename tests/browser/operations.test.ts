import type { Page } from 'playwright-core';
import { expect, test } from 'vitest';
import { preparePassword, User } from '../../server/model/access/user.ts';
import { aColleague, type Person } from '../support/server.ts';
import { anOpenShop, aShop } from '../support/shop.ts';
import { press, visit } from '../support/visit.ts';

const pressAt = (page: Page, terminal: string, name: string) =>
  page.getByRole('listitem').filter({ hasText: terminal }).getByRole('button', { name, exact: true }).click();
/** Submits the form and waits until its dialog has closed. */
async function save(page: Page, name = 'Guardar') {
  await press(page, name);
  await page.getByRole('dialog').waitFor({ state: 'hidden' });
}

test('editing a terminal keeps its unchanged registers', async () => {
  const { owner, location_id, cash, card } = await aShop();
  const { body } = await owner.post('/api/pos-cash/terminals', {
    ...{ location_id, terminal_name: 'Caja 1' },
    registers: [{ name: 'Cajón', payment_method_ids: [cash, card] }],
  });
  const readTerminal = async () => (await owner.get(`/api/pos-terminals/${body.data.terminal_id}`)).body.data;
  const { registers } = await readTerminal();
  await owner.put(`/api/payment-methods/${card}`, { is_active: false });

  const page = await visit('/pos-terminals', { person: owner });
  await pressAt(page, 'Caja 1', 'Editar');
  await page.getByLabel('Nombre del Terminal *').fill('Mostrador');
  await save(page);
  expect(await readTerminal()).toMatchObject({ terminal_name: 'Mostrador', registers });

  await pressAt(page, 'Mostrador', 'Editar');
  await page.getByRole('checkbox', { name: 'Tarjeta Desactivado' }).uncheck();
  await page.getByLabel('Nombre de caja *').fill(' ');
  await press(page, 'Caja');
  await press(page, 'Guardar');
  await page.getByText('El nombre de la caja es obligatorio').waitFor();
  await page.getByText('Selecciona al menos un método de pago').waitFor();
  await page.getByLabel('Nombre de caja *').first().fill('Caja principal');
  await press(page, 'Guardar');
  await page.getByText('Otra caja ya tiene este nombre').waitFor();
  await page.getByRole('button', { name: 'Quitar caja' }).last().click();
  await page.getByLabel('Nombre de caja *').fill('Cajón');
  await save(page);
  expect(await readTerminal()).toMatchObject({ registers: [{ name: 'Cajón', payment_method_ids: [cash] }] });
});

test('the access list of a terminal shows what each user can do, and changing one action affects no other user', async () => {
  const { owner, location_id, company_id } = await aShop();
  const form = { location_id, terminal_name: 'Caja 1' };
  const { terminal_id } = (await owner.post('/api/pos-cash/terminals', form)).body.data;
  const ana = await aColleague(owner, 'cashier', { full_name: 'Ana', location_id });
  const eva = await aColleague(owner, 'cashier', { full_name: 'Eva', location_id });
  const password_hash = await preparePassword('secret-1');
  const people = Array.from({ length: 120 }, (_, index) => `Persona ${index + 1}`);
  await User.createMany(
    people.map((full_name, index) => ({ username: `persona${index}`, full_name, company_id, password_hash })),
  );
  const actionsOf = async (person: Person) =>
    (await person.get(`/api/pos-cash/terminals/access/current?terminal_id=${terminal_id}`)).body.data.actions;

  const page = await visit('/pos-terminals', { person: owner });
  const answer = Promise.withResolvers<void>();
  await page.route('**/api/pos-cash/terminals/access?*', async route => {
    await answer.promise;
    await route.continue();
  });
  await pressAt(page, 'Caja 1', 'Permisos');
  const button = page.getByRole('button', { name: 'Guardar permisos' });
  expect(await button.isDisabled()).toBe(true);
  answer.resolve();
  await page.getByLabel('Fiar ventas para Ana').uncheck();
  expect(await page.getByLabel('Fiar ventas para Persona 77').isDisabled()).toBe(true);
  const ticked = page.getByRole('checkbox', { checked: true });
  expect(await ticked.count()).toBe(11);
  await save(page, 'Guardar permisos');
  const all = ['session.open', 'session.close', 'sale.credit.create', 'cart.quantity.decrease'];
  expect(await actionsOf(eva)).toEqual(all);
  expect(await actionsOf(ana)).toEqual(all.filter(action => action !== 'sale.credit.create'));

  await pressAt(page, 'Caja 1', 'Permisos');
  await page.getByLabel('Fiar ventas para Eva').waitFor();
  expect(await page.getByLabel('Fiar ventas para Ana').isChecked()).toBe(false);
  expect(await ticked.count()).toBe(11);
});

test('a user who may add terminals is not offered to create locations and payment methods without the right', async () => {
  const { owner } = await aShop();
  const permissions = ['posTerminals.read', 'posTerminals.create', 'locations.read', 'paymentMethods.read'];
  await owner.post('/api/roles', { name: 'instaladora', permissions });
  const page = await visit('/pos-terminals', { person: await aColleague(owner, 'instaladora') });
  await page.getByRole('button', { name: 'Añadir Terminal' }).first().click();
  await page.getByRole('checkbox', { name: 'Efectivo' }).waitFor();
  expect(
    await page
      .getByRole('dialog')
      .getByRole('button', { name: /^Crear/ })
      .count(),
  ).toBe(0);
});

test('a new terminal is named after its location, which clears the error, and has no name without a location', async () => {
  const { owner } = await aShop();
  const page = await visit('/pos-terminals', { person: owner });
  await page.getByRole('button', { name: 'Añadir Terminal' }).first().click();
  const place = page.getByLabel('Ubicación *');
  const name = page.getByLabel('Nombre del Terminal *');
  await page.getByRole('button', { name: 'Guardar' }).click();
  const refusal = page.getByText('El nombre del terminal es obligatorio');
  await refusal.waitFor();
  await place.selectOption('Counter');
  await refusal.waitFor({ state: 'detached' });
  expect(await name.inputValue()).toBe('POS Counter');
  await name.fill('');
  await place.selectOption('');
  expect(await name.inputValue()).toBe('');
});

test('a user without permission for sales reads why the sale screen cannot be opened', async () => {
  const { owner, location_id } = await anOpenShop();
  await owner.post('/api/roles', { name: 'bodega', permissions: ['posTerminals.read'] });
  const page = await visit('/pos-terminals', { person: await aColleague(owner, 'bodega', { location_id }) });
  await page.getByText('Tu usuario no puede ver ventas.').waitFor();
  expect(await page.getByRole('button', { name: /^Iniciar Sesión/ }).isDisabled()).toBe(true);
});
