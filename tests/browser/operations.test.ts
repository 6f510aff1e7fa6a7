import type { Page } from 'playwright-core';
import { expect, test } from 'vitest';
import { preparePassword, User } from '../../server/model/access/user.ts';
import { aShop } from '../support/shop.ts';
import { visit } from '../support/visit.ts';

const press = (page: Page, name: string) => page.getByRole('button', { name, exact: true }).click();
const pressAt = (page: Page, terminal: string, name: string) =>
  page.getByRole('listitem').filter({ hasText: terminal }).getByRole('button', { name, exact: true }).click();
/** Stores the form and waits until its dialog has gone. */
async function save(page: Page, name = 'Guardar') {
  await press(page, name);
  await page.getByRole('dialog').waitFor({ state: 'hidden' });
}

test('a terminal keeps the registers that nobody touched, and no register gets lost on the way', async () => {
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

test('the permissions of a terminal are those of all its users, and of no other terminal', async () => {
  const { owner, location_id, company_id } = await aShop();
  const terminals: number[] = [];
  for (const terminal_name of ['Caja 1', 'Caja 2']) {
    const { body } = await owner.post('/api/pos-cash/terminals', { location_id, terminal_name });
    terminals.push(body.data.terminal_id);
  }
  const [terminal_id] = terminals;
  const password_hash = await preparePassword('secret-1');
  const people = Array.from({ length: 120 }, (_, index) => `Persona ${index + 1}`);
  await User.createMany(
    people.map((full_name, index) => ({ username: `persona${index}`, full_name, company_id, password_hash })),
  );
  const grants = '/api/pos-cash/terminals/access-grants';
  // The first who came stands on the last page of the users.
  const { user_id } = owner.user;
  await owner.put(grants, { terminal_id, grants: [{ user_id, actions: ['session.open'] }] });

  const page = await visit('/pos-terminals', { person: owner });
  const answer = Promise.withResolvers<void>();
  await page.route('**/api/users?*', async route => {
    await answer.promise;
    await route.continue();
  });
  await pressAt(page, 'Caja 1', 'Permisos');
  const button = page.getByRole('button', { name: 'Guardar permisos' });
  expect(await button.isDisabled()).toBe(true);
  answer.resolve();
  await page.getByLabel('Persona 7 · Fiar ventas').check();
  await save(page, 'Guardar permisos');
  const { body } = await owner.get(`${grants}?terminal_id=${terminal_id}`);
  const granted = body.data.filter(({ actions }: { actions: string[] }) => actions.length > 0);
  expect(granted).toMatchObject([
    { user_id, actions: ['session.open'] },
    { user: { full_name: 'Persona 7' }, actions: ['sale.credit.create'] },
  ]);

  await pressAt(page, 'Caja 2', 'Permisos');
  await page.getByLabel('Persona 7 · Fiar ventas').waitFor();
  expect(await page.getByRole('checkbox', { checked: true }).count()).toBe(0);
});
