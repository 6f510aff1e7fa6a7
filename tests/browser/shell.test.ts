import type { Page } from 'playwright-core';
import { expect, test, vi } from 'vitest';
import { barriersOf } from '../support/browser.ts';
import { servePhoneClient } from '../support/phoneClient.ts';
import { aColleague, anOwner, type Person } from '../support/server.ts';
import { anOpenShop } from '../support/shop.ts';
import { signIn as keepSession, visit } from '../support/visit.ts';

vi.setConfig({ testTimeout: 60_000 });

const press = (page: Page, name: string) => page.getByRole('button', { name, exact: true }).click();
const fill = (page: Page, label: string, text: string) => page.getByLabel(label, { exact: true }).fill(text);

async function signIn(page: Page, { email, password }: Pick<Person, 'email' | 'password'>) {
  await fill(page, 'Correo Electrónico', email);
  await fill(page, 'Contraseña', password);
  await press(page, 'Iniciar Sesión');
}

/** A phone that works with the server of another device. */
function joinedPhone() {
  if (!sessionStorage.getItem('seen')) {
    localStorage.setItem('lumidora:workspaceServerBaseUrl', 'http://other.example:3005');
    sessionStorage.setItem('seen', '1');
  }
  let isAwake = false;
  const LumidoraServerPower = {
    async setServerPowerMode({ enabled }: { enabled: boolean }) {
      isAwake = enabled;
    },
    getStatus: async () => ({ enabled: isAwake }),
    async openExternalUrl() {},
  };
  window.Capacitor = { isNativePlatform: () => true, Plugins: { LumidoraServerPower } };
  window.nodejs = { start: (_entry, done) => done() };
}

test('a phone that had joined another server creates its company on itself, and keeps its own server awake', async () => {
  const page = await visit('/register', {
    baseURL: await servePhoneClient(),
    shell: joinedPhone,
    userAgent: 'Mozilla/5.0 (Linux; Android 14)',
    viewport: { width: 390, height: 844 },
  });
  await page.waitForFunction(() => !localStorage.getItem('lumidora:workspaceServerBaseUrl'));
  await page.waitForLoadState('networkidle');
  await fill(page, 'Nombre Completo', 'Rosa Díaz');
  await fill(page, 'Nombre de Usuario', 'rosa');
  await press(page, 'Siguiente');
  await fill(page, 'Nombre de la compañía', 'Tienda Rosa');
  await press(page, 'Siguiente');
  const account = { email: 'rosa@tienda.example', password: 'secreto-1' };
  await fill(page, 'Correo Electrónico', account.email);
  await fill(page, 'Contraseña', account.password);
  await fill(page, 'Confirmar Contraseña', account.password);
  await press(page, 'Crear Cuenta');
  await page.getByRole('heading', { name: 'Bienvenido/a de Nuevo' }).waitFor();
  await signIn(page, account);
  await page.getByRole('button', { name: 'Servidor activo' }).waitFor();
  await Promise.all([page.waitForEvent('load'), press(page, 'Actualizar')]);
  await page.getByRole('button', { name: 'Servidor activo' }).waitFor();
});

test('a new phone starts its own server', async () => {
  const page = await visit('/', {
    baseURL: await servePhoneClient(),
    shell: () => {
      window.nodejs = { start: entry => Object.assign(window, { started: entry }) };
    },
  });
  await page.waitForFunction(() => 'started' in window && window.started === 'main.js');
});

/** What the desktop shell was asked to do, and what it tells. */
interface Desktop {
  installed: string[];
  tellProgress: (progress: object) => void;
  switchTerminal: (event: { message: string }) => void;
}

function desktopShell() {
  const shell = { installed: [] } as unknown as Desktop;
  Object.assign(window, { shell });
  window.lumidoraDesktop = {
    update: {
      // The app ends with the installation, before there is an answer.
      downloadAndInstall({ downloadUrl }) {
        shell.installed.push(downloadUrl);
        return new Promise(() => {});
      },
      onProgress(listener) {
        shell.tellProgress = listener as Desktop['tellProgress'];
        return () => {};
      },
    },
    pos: {
      onTerminalSwitch(listener) {
        shell.switchTerminal = listener;
        return () => {};
      },
    },
  };
}

test('the desktop shell gives each counter a window, and installs no update from an unsafe place', async () => {
  const { owner } = await anOpenShop();
  const page = await visit('/clients', { person: owner, shell: desktopShell });
  const [counter] = await Promise.all([page.waitForEvent('popup'), press(page, 'Vender')]);
  await counter.getByRole('button', { name: /Arroz/ }).waitFor();
  // A page behind another window is slowed down.
  await counter.close();
  expect(new URL(page.url()).pathname).toBe('/clients');

  await page.evaluate(() => {
    const { shell } = window as unknown as { shell: Desktop };
    shell.switchTerminal({ message: 'Ahora en la Caja 2' });
  });
  await page.getByText('Ahora en la Caja 2').waitFor();

  let downloadUrl = 'http://updates.example/vantiro.exe';
  await page.route('**/api/app-version?*', route => {
    const data = { platform: 'windows', updateRequired: true, currentVersion: '9.0.0', downloadUrl };
    return route.fulfill({ json: { success: true, data } });
  });
  await page.reload();
  await press(page, 'Descargar e instalar');
  await page.getByText('El enlace de descarga no es seguro.').waitFor();
  await page.keyboard.press('Escape');
  await page.getByRole('dialog', { name: 'Actualizacion requerida' }).waitFor();

  const installed = () => page.evaluate(() => (window as unknown as { shell: Desktop }).shell.installed);
  expect(await installed()).toEqual([]);
  downloadUrl = 'https://updates.example/vantiro.exe';
  await page.reload();
  await press(page, 'Descargar e instalar');
  await expect.poll(installed).toEqual([downloadUrl]);
  await page.evaluate(() => {
    const { shell } = window as unknown as { shell: Desktop };
    const [downloadedBytes, totalBytes] = [5 * 1024 ** 2, 12 * 1024 ** 2];
    shell.tellProgress({ progress: 42, downloadedBytes, totalBytes, message: '' });
  });
  await page.getByText('Descargando actualizacion 42%').waitFor();
  await page.getByText('5.0 MB de 12 MB').waitFor();
});

/** A window that the shell draws without a bar. */
function framelessWindow() {
  const asked: string[] = [];
  let tellWindow = (_state: { isMaximized: boolean }) => {};
  const ask = (name: string) => () => asked.push(name);
  Object.assign(window, { asked });
  window.lumidoraDesktop = {
    windowControls: {
      getState: async () => ({ isMaximized: false }),
      onStateChange(listener) {
        tellWindow = listener;
        return () => {};
      },
      minimize: ask('minimize'),
      toggleMaximize: () => tellWindow({ isMaximized: true }),
      close: ask('close'),
    },
    navigation: {
      getState: async () => ({ canGoBack: history.length > 2, canGoForward: false }),
      back: async () => history.back(),
      reload: () => location.reload(),
    },
  };
}

test('the desktop window has its menu and its buttons on every screen, and above every dialog', async () => {
  const owner = await anOwner();
  const page = await visit('/clients', { person: owner, shell: framelessWindow, bypassCSP: true });
  await press(page, 'Abrir menu del portal');
  expect(await barriersOf(page)).toEqual([]);
  await page.getByRole('menuitem', { name: 'Ubicaciones' }).click();
  await page.getByRole('heading', { name: 'Gestión de Ubicaciones' }).waitFor();
  await press(page, 'Maximizar ventana');
  await page.getByRole('button', { name: 'Restaurar ventana' }).waitFor();
  expect(await page.getByRole('button', { name: 'Ir adelante' }).isDisabled()).toBe(true);
  await press(page, 'Volver atras');
  await page.getByRole('heading', { name: 'Gestión de Clientes' }).waitFor();

  await page.getByRole('button', { name: 'Añadir Cliente' }).first().click();
  await fill(page, 'Nombre del Cliente *', 'Doña Rosa');
  // What lies behind a dialog has no role for the time.
  await page.getByLabel('Minimizar ventana').click();
  expect(await page.evaluate(() => (window as unknown as { asked: string[] }).asked)).toEqual(['minimize']);
  expect(await page.getByLabel('Nombre del Cliente *').inputValue()).toBe('Doña Rosa');
  await page.keyboard.press('Escape');

  await Promise.all([page.waitForEvent('load'), press(page, 'Recargar sistema')]);
  await page.getByText('Actualizando sistema').waitFor();
  await page.getByText('Actualizando sistema').waitFor({ state: 'detached' });
});

test('an update that cannot be shown leaves the shop open', async () => {
  const page = await visit('/login');
  const data = { updateAvailable: true, currentVersion: '9.0.0', platform: 'web' };
  await page.route('**/api/app-version?*', route => route.fulfill({ json: { success: true, data } }));
  await page.route('**/AppUpdateDialog*', route => route.abort());
  await Promise.all([page.waitForEvent('requestfailed'), page.reload()]);
  await page.getByLabel('Idioma').selectOption('en');
  await page.getByLabel('Language').waitFor();
});

test('whoever signs in after another company finds nothing of it', async () => {
  const first = await anOwner({ company_name: 'Tienda Uno' });
  const second = await anOwner({ company_name: 'Tienda Dos' });
  await first.put(`/api/companies/${first.user.company_id}`, { logo_url: '/uploads/uno.png' });
  await first.post('/api/clients', { name: 'Doña Rosa' });

  const page = await visit('/clients', { person: first });
  await page.route('**/uploads/uno.png', route =>
    route.fulfill({ contentType: 'image/svg+xml', body: '<svg xmlns="http://www.w3.org/2000/svg"/>' }),
  );
  await page.reload();
  await page.getByText('Doña Rosa').waitFor();
  await page.getByAltText('Tienda Uno logo').waitFor();

  // The session ends by itself, without a new page.
  await page.route('**/api/clients?*', route => route.fulfill({ status: 401, json: { success: false } }));
  await page.getByRole('textbox').fill('Rosa');
  await page.getByText('Tu sesión venció. Inicia sesión de nuevo.').waitFor();
  await page.getByRole('button', { name: /Tienda Dos/ }).click();
  await signIn(page, second);

  await page.unroute('**/api/clients?*');
  const answer = Promise.withResolvers<void>();
  await page.route('**/api/clients?*', async route => {
    await answer.promise;
    await route.continue();
  });
  await page.getByRole('link', { name: 'Clientes' }).click();
  await page.getByRole('heading', { name: 'Gestión de Clientes' }).waitFor();
  expect(await page.getByText('Doña Rosa').count()).toBe(0);
  expect(await page.getByAltText('Tienda Uno logo').count()).toBe(0);
  answer.resolve();
});

test('whoever may not read the company sees prices in its currency all the same', async () => {
  const owner = await anOwner();
  await owner.put(`/api/companies/${owner.user.company_id}`, { currency: 'USD' });
  await owner.post('/api/products', { name: 'Arroz', selling_price: 5, cost_price: 3 });
  await owner.post('/api/roles', { name: 'helper', permissions: ['products.read', 'profile.read'] });
  const page = await visit('/products', { person: await aColleague(owner, 'helper') });
  await page.getByRole('cell', { name: '$5.00' }).waitFor();
});

test('whose role was replaced signs in again, and then works with the new one', async () => {
  await anOwner();
  const owner = await anOwner({ company_name: 'Tienda Cambio' });
  const colleague = await aColleague(owner, 'cashier');
  const page = await visit('/products', { person: colleague });
  await page.getByRole('heading', { name: 'Gestión de Productos' }).waitFor();
  await owner.put(`/api/users/${colleague.user.user_id}`, { role: 'admin' });
  await page.reload();
  await page.getByText('Tu sesión venció. Inicia sesión de nuevo.').waitFor();
  await page.getByRole('button', { name: /Tienda Cambio/ }).click();
  await signIn(page, colleague);
  await page.getByRole('link', { name: 'Usuarios' }).waitFor();
});

test('whoever works stays signed in, and other windows go on where they were', async () => {
  const owner = await anOwner();
  const page = await visit('/clients', { person: owner });
  const other = await page.context().newPage();
  await other.goto('/clients');
  await other.getByRole('textbox').fill('Rosa');
  const refreshed = page.waitForResponse('**/api/auth/refresh');
  await page.clock.setFixedTime(Date.now() + 13 * 3_600_000);
  await page.reload();
  const { data } = await (await refreshed).json();
  const [request] = await Promise.all([
    other.waitForRequest(
      async request => (await request.headerValue('authorization')) === `Bearer ${data.token}`,
    ),
    other.getByRole('textbox').pressSequentially(' Díaz', { delay: 300 }),
  ]);
  expect(request.url()).toContain('/api/clients');
  expect(await other.getByRole('textbox').inputValue()).toBe('Rosa Díaz');
});

test('at a counter that nobody leaves, the session goes on, also without a right to the own profile', async () => {
  const owner = await anOwner();
  await owner.post('/api/roles', { name: 'counter', permissions: ['products.read'] });
  const page = await visit('/products', { person: await aColleague(owner, 'counter') });
  await page.clock.install();
  await page.reload();
  await page.getByRole('heading', { name: 'Gestión de Productos' }).waitFor();
  const refreshed = page.waitForResponse('**/api/auth/refresh');
  await page.clock.fastForward('13:00:00');
  expect((await refreshed).status()).toBe(200);
});

test('a filter in the words of one language hides nothing in another', async () => {
  const owner = await anOwner();
  await owner.post('/api/products', { name: 'Arroz' });
  const page = await visit('/products', { person: owner });
  await press(page, 'Filtros');
  await page.getByLabel('Campo').selectOption('Foto');
  await page.getByLabel('Valor').selectOption('Sin foto');
  await press(page, 'Aplicar filtros');
  await page.getByText('Foto = Sin foto').waitFor();
  await page.getByLabel('Idioma').selectOption('en');
  await page.getByRole('button', { name: 'Filters' }).waitFor();
  await page.getByText('Arroz').waitFor();
});

test('a record that could not be read cannot be saved, and an emptied field is gone from its list', async () => {
  const owner = await anOwner();
  const { body } = await owner.post('/api/clients', { name: 'Doña Rosa', phone: '300 555 1212' });
  const path = `/api/clients/${body.data.client_id}`;
  const page = await visit('/clients', { person: owner });
  const dialog = page.getByRole('dialog');

  await page.route(`**${path}`, route => route.abort());
  await press(page, 'Editar');
  await dialog.getByText('No pudimos cargar los datos').waitFor();
  expect(await dialog.getByRole('button', { name: 'Actualizar Cliente' }).isDisabled()).toBe(true);

  await page.unroute(`**${path}`);
  await press(page, 'Intentar de nuevo');
  await fill(page, 'Teléfono', '');
  await press(page, 'Actualizar Cliente');
  await page.getByRole('cell', { name: 'Sin teléfono proporcionado' }).waitFor();
  expect((await owner.get(path)).body.data.phone).toBeNull();

  await press(page, 'Añadir Cliente');
  await fill(page, 'Nombre del Cliente *', 'Nobody');
  await press(page, 'Cancelar');
  await press(page, 'Añadir Cliente');
  expect(await page.getByLabel('Nombre del Cliente *').inputValue()).toBe('');
});

test('without a network a list says so, and comes back with it', async () => {
  const owner = await anOwner();
  await owner.post('/api/clients', { name: 'Doña Rosa' });
  const page = await visit('/clients', { person: owner });
  await page.getByText('Doña Rosa').waitFor();
  await page.context().setOffline(true);
  await page.getByRole('textbox').fill('Rosa');
  await page.getByText('No pudimos cargar los datos').waitFor();

  // The code of this screen has never been here.
  await page.getByRole('link', { name: 'Ubicaciones' }).click();
  await page.getByText('Ocurrió un error inesperado').waitFor();
  await page.context().setOffline(false);
  await press(page, 'Intentar de nuevo');
  await page.getByRole('heading', { name: 'Gestión de Ubicaciones' }).waitFor();
});

test('whoever signs in and goes back leaves, and a dialog that does not arrive takes nothing along', async () => {
  const owner = await anOwner({ company_name: 'Tienda Puerta' });
  const page = await visit('/');
  await press(page, 'Iniciar sesión');
  await page.getByRole('button', { name: /Tienda Puerta/ }).click();
  await fill(page, 'Correo Electrónico', owner.email);
  await page.route('**/PasswordRecoveryDialog*', route => route.abort());
  await press(page, 'Recuperar clave');
  await page.getByText('Ocurrió un error inesperado').waitFor();
  expect(await page.getByLabel('Correo Electrónico').inputValue()).toBe(owner.email);

  await signIn(page, owner);
  await page.waitForURL('**/dashboard');
  await page.goBack();
  expect(page.url()).toBe('about:blank');
});

test('the way to the counter is found again after a failed question, and a slow server counts as there', async () => {
  const { owner } = await anOpenShop();
  const page = await visit('/login');
  const terminals = '**/api/pos-terminals?limit=100*';
  await page.route(terminals, route => route.abort());
  await page.route('**/health', async route => {
    await new Promise(resolve => setTimeout(resolve, 2000));
    await route.continue();
  });
  await keepSession(page, owner);
  await page.goto('/clients');
  await page.getByRole('heading', { name: 'Gestión de Clientes' }).waitFor();
  await page.unroute(terminals);
  await press(page, 'Vender');
  await page.getByRole('button', { name: /Arroz/ }).waitFor();
});
