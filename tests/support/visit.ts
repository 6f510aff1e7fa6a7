import type { Page } from 'playwright-core';
import { type Device, openBrowser } from './browser.ts';
import { address, type Person } from './server.ts';

export interface Visit extends Device {
  /** Runs in the page before the client, to simulate a desktop or phone shell or to change browser features. */
  shell?: () => void;
  /** User who is signed in on the device; none by default. */
  person?: Person;
}

/** Opens a path of the client in a new browser context, as on a new device. */
export async function visit(place: string, { shell, person, ...options }: Visit = {}): Promise<Page> {
  const context = await openBrowser({ baseURL: address, ...options });
  if (shell) await context.addInitScript(shell);
  const page = await context.newPage();
  // Runs before the client, which finds the session on its first load.
  const signingIn = person && (await page.addInitScript(storeSession, sessionOf(person)));
  await page.goto(place);
  await signingIn?.dispose();
  return page;
}

const sessionOf = ({ token, user }: Person) => ({ token, user });

/** Runs in the page. */
function storeSession({ token, user }: ReturnType<typeof sessionOf>) {
  localStorage.setItem('token', token);
  localStorage.setItem('user', JSON.stringify(user));
}

/**
 * Stores the session of another user in localStorage. Leaves the client for a page of the same origin, because the client
 * loads itself again when it notices another session. The next page load uses the session.
 */
export async function signIn(page: Page, person: Person) {
  await page.goto('/health');
  await page.evaluate(storeSession, sessionOf(person));
}

/** localStorage key of the open accounts of a terminal. */
export const accountsKey = ({ user }: Person, terminal_id: number) =>
  `accounts:${user.company_id}@${user.company.created_at}:${terminal_id}`;

/** Presses the button with exactly this name. */
export const press = (page: Page, name: string) => page.getByRole('button', { name, exact: true }).click();
/** Fills the field with exactly this label. */
export const fill = (page: Page, label: string, text: string) =>
  page.getByLabel(label, { exact: true }).fill(text);

/** Signs in with the form. */
export async function fillSignIn(page: Page, { email, password }: Pick<Person, 'email' | 'password'>) {
  await fill(page, 'Correo Electrónico', email);
  await fill(page, 'Contraseña', password);
  await press(page, 'Iniciar Sesión');
}

/** Registers a company with the form. Returns the account for `fillSignIn`. */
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

/** All entries of localStorage. Pass them to `cutPower` to return to this state. */
export const readLocalStorage = (page: Page): Promise<Record<string, string>> =>
  page.evaluate(() => ({ ...localStorage }));

/** The durable copy of localStorage in IndexedDB, as one text. It survives a power cut. */
export const readDiskCopy = (page: Page): Promise<string> =>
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

/**
 * Simulates a power cut: localStorage returns to an earlier state, because browsers write it to disk up to a minute
 * late. IndexedDB stays. The client cannot save anything while its page closes.
 */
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
