import type { Page } from 'playwright-core';
import { type Device, openBrowser } from './browser.ts';
import { address, type Person } from './server.ts';

export interface Visit extends Device {
  /** What the shell around the page has prepared. */
  shell?: () => void;
  /** Who is signed in. */
  person?: Person;
}

/** Opens a place of the client in a browser of its own. */
export async function visit(place: string, { shell, person, ...options }: Visit = {}): Promise<Page> {
  const context = await openBrowser({ baseURL: address, ...options });
  if (shell) await context.addInitScript(shell);
  const page = await context.newPage();
  if (person) {
    // This opens the storage of the client without starting the client.
    await page.goto('/health');
    await signIn(page, person);
  }
  await page.goto(place);
  return page;
}

/** Leaves the session of the person on the device; the next page finds it. */
export const signIn = (page: Page, { token, user }: Person) =>
  page.evaluate(
    session => {
      localStorage.setItem('token', session.token);
      localStorage.setItem('user', JSON.stringify(session.user));
    },
    { token, user },
  );

/** Where a device keeps the accounts of a terminal. */
export const placeOfAccounts = ({ user }: Person, terminal_id: number) =>
  `accounts:${user.company_id}@${user.company.created_at}:${terminal_id}`;

export const press = (page: Page, name: string) => page.getByRole('button', { name, exact: true }).click();
export const fill = (page: Page, label: string, text: string) =>
  page.getByLabel(label, { exact: true }).fill(text);

/** Signs in with the form, as a person does. */
export async function fillSignIn(page: Page, { email, password }: Pick<Person, 'email' | 'password'>) {
  await fill(page, 'Correo Electrónico', email);
  await fill(page, 'Contraseña', password);
  await press(page, 'Iniciar Sesión');
}

/** Registers a company with the form, as its first person does, who can sign in with what comes back. */
export async function fillRegistration(page: Page, company: string, email = 'rosa@tienda.example') {
  const account = { email, password: 'secreto-1' };
  await fill(page, 'Nombre Completo', 'Rosa Díaz');
  await fill(page, 'Nombre de Usuario', email.split('@')[0] ?? '');
  await press(page, 'Siguiente');
  await fill(page, 'Nombre de la compañía', company);
  await press(page, 'Siguiente');
  await fill(page, 'Correo Electrónico', account.email);
  await fill(page, 'Contraseña', account.password);
  await fill(page, 'Confirmar Contraseña', account.password);
  await press(page, 'Crear Cuenta');
  return account;
}

/** What a device has written down so far. */
export const writtenDown = (page: Page): Promise<Record<string, string>> =>
  page.evaluate(() => ({ ...localStorage }));

/** What lies on its disk in any case, as one text. */
export const copyOf = (page: Page): Promise<string> =>
  page.evaluate(
    () =>
      new Promise(resolve => {
        const opening = indexedDB.open('lasting');
        opening.onsuccess = () => {
          const reading = opening.result.transaction('entries').objectStore('entries').getAll();
          reading.onsuccess = () => resolve(reading.result.join('\n'));
        };
      }),
  );

/** As if it had written nothing since: a browser does so up to a minute late. What the client still does then is lost. */
export async function cutPower(page: Page, written: Record<string, string>) {
  const place = page.url();
  await page.evaluate(() =>
    window.addEventListener('pagehide', event => event.stopImmediatePropagation(), { capture: true }),
  );
  await page.goto('/health');
  await page.evaluate(kept => {
    localStorage.clear();
    Object.assign(localStorage, kept);
  }, written);
  await page.goto(place);
}
