/*
 * These browser tests join devices to a shop's server: over the network, from the desktop app with
 * a typed or scanned address, and from the phone client with a pairing key. They also cover the
 * download page and how these pages fit a window. The functions given to visit as shell prepare
 * the page's window, so they decide whether it acts as a desktop app, and whether that app already
 * has a company. Company names, localStorage and recorded calls then show which server the device
 * uses and what was sent to it.
 */
import { networkInterfaces } from 'node:os';
import type { Page } from 'playwright-core';
import { expect, test } from 'vitest';
import type { ServerDatabaseConfig } from '../../../client/shell/start/desktopBridge.ts';
import { findAccessibilityViolations, openBrowser, openServer } from '../../support/browser.ts';
import { quickKeys } from '../../support/keys.ts';
import { PAIRING_KEY, servePhoneClient } from '../../support/phoneClient.ts';
import { anOwner } from '../../support/server.ts';
import { fill, fillSignIn, press, visit } from '../../support/visit.ts';
import { pauseBetweenPresses } from '../../support/waiter.ts';

const addresses = Object.values(networkInterfaces()).flatMap(addresses => addresses ?? []);
/**
 * Undefined on a machine that has only loopback interfaces. The first test is then skipped, except
 * in CI, where it runs anyway, so that a missing network shows up as a failure and not as a silent
 * skip.
 */
const outside = addresses.find(({ family, internal }) => family === 'IPv4' && !internal)?.address;

// Uses a network address: browsers relax some security rules for the loopback address.
test.runIf(outside || process.env.CI)('another device on the network sees the client', async () => {
  const page = await (await openBrowser()).newPage();
  await page.goto(`http://${outside}:${await openServer()}/`);
  await page.getByRole('button', { name: 'Iniciar sesión' }).waitFor();
  const logo = page.locator('img').last();
  // An image that did not load keeps a naturalWidth of 0 although its element exists, so this
  // proves that the picture itself arrived. It is polled because loading may end after the button
  // appears.
  await expect.poll(() => logo.evaluate((image: HTMLImageElement) => image.naturalWidth)).toBeGreaterThan(0);
});

/** Simulates the desktop app, which shows the page of its own server. */
function desktopApp() {
  window.lumidoraDesktop = {};
}

const ACCOUNT = { email: 'rosa@tienda.example', password: 'secreto-1' };

/** Starts the shop's server, as on another machine. Returns the address that it shows for other devices. */
async function openShop(): Promise<string> {
  const server = `http://127.0.0.1:${await openServer()}`;
  const company = { ...ACCOUNT, username: 'rosa', full_name: 'Rosa Díaz', company_name: 'Tienda Rosa' };
  const headers = { 'content-type': 'application/json' };
  // The response is not checked here. If registration fails, the test stops later, where it waits
  // for the name Tienda Rosa on the sign-in page.
  await fetch(`${server}/api/auth/register`, { method: 'POST', headers, body: JSON.stringify(company) });
  const invitation = await (await fetch(`${server}/api/network/workspace`)).json();
  return invitation.data.primary_url;
}

async function typeAddress(page: Page, shop: string) {
  await fill(page, 'Dirección del servidor', ` ${shop.replace('http://', '')}/login `);
  await press(page, 'Conectar');
}

/** Scans the address with mocks of the camera and of the browser's barcode detector. */
async function scanAddress(page: Page, shop: string) {
  await page.evaluate(code => {
    // The stream of an empty canvas is enough as a camera picture, because the mocked detect
    // ignores its input and reports the code at its first call. Both mocks must be in place before
    // the scan button is pressed.
    const picture = document.createElement('canvas').captureStream();
    navigator.mediaDevices.getUserMedia = async () => picture;
    window.BarcodeDetector = class {
      detect = async () => [{ rawValue: code }];
    };
  }, shop);
  await press(page, 'Escanear');
}

test.each([
  ['typed', typeAddress],
  ['scanned', scanAddress],
])('a device connects to a server by its %s address, signs in, and disconnects', async (_way, join) => {
  // The device's own server gets a company with another name, so the name on the page tells which
  // of the two servers it is using.
  await anOwner({ company_name: 'Tienda Propia' });
  const shop = await openShop();
  const page = await visit('/login', { shell: desktopApp });
  await page.getByRole('link', { name: 'Red de trabajo' }).click();
  // Visible for a second: the other server's page follows.
  const isTold = page.waitForFunction(() => document.body.textContent.includes('Red conectada'));
  // The wait has to be running before the address is submitted: if join were awaited first, the
  // short message could be gone by the time anyone looked for it.
  await Promise.all([isTold, join(page, shop)]);
  await page.getByText('Inicia sesión en tu cuenta de Tienda Rosa').waitFor();
  await fillSignIn(page, ACCOUNT);
  await page.getByRole('heading', { name: 'Panel de Control' }).waitFor();

  await page.getByRole('banner').getByRole('button', { name: 'Cerrar Sesión' }).click();
  await page.getByRole('link', { name: 'Red de trabajo' }).click();
  // Signing out does not end the connection: the device still belongs to the other server until
  // "Volver a este equipo" is pressed.
  await page.getByText(`Trabajas con el servidor ${shop}.`).waitFor();
  await press(page, 'Volver a este equipo');
  await press(page, 'Iniciar sesión');
  // The wait comes before the count because count() does not wait: on a page that is still
  // loading, it would return 0 for any text.
  await page.getByText('Tienda Propia').waitFor();
  expect(await page.getByText('Tienda Rosa').count()).toBe(0);
});

test('a device that cannot scan or reach the server shows the reason, and keeps its own server', async () => {
  // The camera and the detector are not mocked here, so the scan requested by the address cannot
  // work and the page has to say so.
  const page = await visit('/work-network?scan=1', { shell: desktopApp });
  await page.getByText('Escaner no disponible').waitFor();
  await press(page, 'Conectar');
  await page.getByText('Servidor requerido').waitFor();
  // Browsers refuse to send requests to port 9, so the attempt fails whatever runs on this
  // machine.
  await typeAddress(page, '127.0.0.1:9');
  await page.getByText('No se pudo conectar').waitFor();
  // The address may be stored only after the server has answered. Otherwise a typing error would
  // leave the device tied to a server that it cannot reach.
  expect(await page.evaluate(() => localStorage.getItem('lumidora:workspaceServerBaseUrl'))).toBeNull();
});

/** Simulates a device that already has a company on its own server. */
function ownServer() {
  localStorage.setItem('lumidora:localCompanyCreated', '1');
  const stored = {
    mode: 'mysql',
    host: 'db.example',
    port: 3307,
    database: 'tienda',
    username: 'rosa',
  } as const;
  const saved: ServerDatabaseConfig[] = [];
  const shell = { saved, fails: false };
  // The test and the mock share this object through window. The mock reads shell.fails at each
  // call, so setFailing has to change this same object: a new object in its place would have no
  // effect on the mock.
  Object.assign(window, { shell });
  window.lumidoraDesktop = {
    serverDatabase: {
      async get() {
        if (shell.fails) throw new Error('Sin respuesta');
        // The stored password is handed to the page on purpose: the test can then prove that the
        // page neither shows it nor sends it back.
        return { ...stored, password: 'la-guardada', hasPassword: true };
      },
      async save(config) {
        saved.push(config);
        return { ...config, password: 'la-guardada', hasPassword: true };
      },
      // A failing restart resolves to false and does not throw, while save still succeeds. The
      // page thus meets a configuration that is stored on a server that did not come back.
      restart: async () => !shell.fails,
    },
  };
}

/**
 * The callback runs in the browser and cannot see variables of the test, so the value travels as
 * an argument.
 */
const setFailing = (page: Page, fails: boolean) =>
  page.evaluate(fails => Object.assign((window as unknown as { shell: object }).shell, { fails }), fails);

test('the database of the shop is changed without its password being shown or sent back', async () => {
  const page = await visit('/login', { shell: ownServer });
  // Set before the page is opened, because the page asks for the configuration as soon as it
  // opens.
  await setFailing(page, true);
  await page.getByRole('link', { name: 'Red de trabajo' }).click();
  await page.getByText('Sin respuesta').waitFor();
  await setFailing(page, false);
  await press(page, 'Intentar de nuevo');
  const password = page.getByLabel('Contrasena', { exact: true });
  // The placeholder appears once the configuration has loaded. Checking the field earlier would
  // find it empty in any case and prove nothing.
  await password.and(page.getByPlaceholder('Contrasena guardada')).waitFor();
  expect(await password.inputValue()).toBe('');

  // The stored port is 3307, but a cleared field is saved as 3306, the default port of MySQL, and
  // not as the old value.
  await fill(page, 'Puerto', '');
  await press(page, 'Guardar y reiniciar servidor');
  await page.getByText('El servidor local quedo apuntando a la base remota.').waitFor();
  await password.fill('la-nueva');
  await setFailing(page, true);
  await press(page, 'Guardar y reiniciar servidor');
  await page.getByText('Servidor sin respuesta').waitFor();
  // The typed password is cleared even when the restart fails, as it has been saved by then.
  expect(await password.inputValue()).toBe('');
  const saved = await page.evaluate(
    () => (window as unknown as { shell: { saved: ServerDatabaseConfig[] } }).shell.saved,
  );
  // An empty password stands for "unchanged", so the first save sends '' and not the stored one.
  // Only a newly typed password is sent, as in the second save.
  expect(saved.map(({ port, password }) => [port, password])).toEqual([
    [3306, ''],
    [3306, 'la-nueva'],
  ]);
});

test('the server of the shop shows its addresses, and stays the server after "Volver a este equipo"', async () => {
  const page = await visit('/login', { shell: ownServer });
  const network = '**/api/network/workspace';
  await page.route(network, route => route.abort());
  await page.getByRole('link', { name: 'Red de trabajo' }).click();
  await page.getByText('No pudimos conectar con el servidor.').waitFor();
  await page.unroute(network);
  const urls = ['http://192.168.1.5:3000', 'http://10.0.0.5:3000'];
  await page.route(network, route =>
    route.fulfill({ json: { success: true, data: { primary_url: urls[0], urls } } }),
  );
  await press(page, 'Intentar de nuevo');
  await page.getByAltText('QR de red de trabajo').waitFor();
  for (const url of urls) await page.getByText(url).waitFor();
  await press(page, 'Volver a este equipo');
  await page.waitForURL(url => url.pathname === '/');
  // This flag marks the device as having its own company. Losing it here would make the shop's
  // server forget its role.
  expect(await page.evaluate(() => localStorage.getItem('lumidora:localCompanyCreated'))).toBe('1');
});

test('connecting a device to a remote server needs the pairing key', async () => {
  const page = await visit('/login', { baseURL: await servePhoneClient() });
  const logo = page.getByRole('button', { name: 'Vantiro' });
  // The page's clock stands still, so that the three presses count as quick on slow machines, too.
  await page.clock.setFixedTime(Date.now());
  for (const _press of [1, 2, 3]) await logo.click();
  // A wrong key comes first, to show that the dialog stays open and accepts another try.
  await fill(page, 'Clave de Acceso', 'otra');
  await press(page, 'Continuar');
  await page.getByText('Clave incorrecta.').waitFor();
  await fill(page, 'Clave de Acceso', PAIRING_KEY);
  const pressKey = await quickKeys(page, 100, { isHeld: true });
  await pressKey('Enter');
  await page.getByLabel('URL del Servidor Remoto').waitFor();
  // A held Enter key must not confirm the next dialog, whose address the user has not read.
  for (const _repeat of [1, 2]) await pressKey('Enter');
  await fill(page, 'URL del Servidor Remoto', 'https://nube.example/api/');
  // Listening starts together with the press, since the request could otherwise leave before the
  // test waits for it. The address was entered with /api/ at its end, but the health check goes to
  // the root of the host.
  const [health] = await Promise.all([
    page.waitForRequest('https://nube.example/health'),
    press(page, 'Guardar y Emparejar'),
  ]);
  expect(health.method()).toBe('GET');
});

test('a failed request for an installer names the reason, and a web host does not offer the work network', async () => {
  const page = await visit('/download');
  // Without a dot in its domain, this address still passes the browser's own check of email
  // fields, so the message has to come from the page.
  await fill(page, 'Correo electronico', 'rosa@tienda');
  await press(page, 'Solicitar enlace oficial');
  await page.getByText('Ingresa un correo electronico valido.').waitFor();
  await fill(page, 'Correo electronico', ' rosa@tienda.example ');
  const links = '**/api/download-links/email';
  for (const [status, message, said] of [
    [429, 'Too many download-link requests. Please try again later.', 'Ya pediste varios enlaces.'],
    [503, 'SMTP_HOST is not configured', 'Este servidor todavía no puede enviar correos'],
  ] as const) {
    // Playwright asks the route added last first. The 503 therefore replaces the 429, and the
    // success below replaces both, without removing the older routes.
    await page.route(links, route => route.fulfill({ status, json: { success: false, message } }));
    await pauseBetweenPresses(page);
    await press(page, 'Solicitar enlace oficial');
    await page.getByText(said).waitFor();
  }
  expect(await page.getByText('Solicitud enviada.').count()).toBe(0);
  await page.route(links, route => route.fulfill({ json: { success: true } }));
  await pauseBetweenPresses(page);
  const [request] = await Promise.all([page.waitForRequest(links), press(page, 'Solicitar enlace oficial')]);
  // The spaces typed around the address are gone from the request.
  expect(request.postDataJSON()).toEqual({ email: 'rosa@tienda.example', platform: 'desktop' });
  await page.getByText('Solicitud enviada.').waitFor();
  await press(page, 'Vantiro');
  await page.waitForURL(({ pathname }) => pathname === '/');

  await page.goto('/work-network');
  await page.waitForURL('**/login');
  await page.getByRole('heading', { level: 1 }).waitFor();
  // The word is matched whole and in either case, so "Red de trabajo" would count but "redes"
  // would not. The heading is awaited first, because an unfinished page would also give 0.
  expect(await page.getByText(/\bred\b/i).count()).toBe(0);
});

test.each([
  [1280, 800],
  [390, 844],
])(
  'the pages for connecting devices are accessible at %i × %i, and fit the window',
  async (width, height) => {
    const page = await visit('/work-network', {
      shell: ownServer,
      viewport: { width, height },
      bypassCSP: true,
    });
    await page.getByAltText('QR de red de trabajo').waitFor();
    for (const place of ['/work-network', '/download']) {
      if (place === '/download') await page.goto(place);
      await page.getByRole('heading', { level: 1 }).waitFor();
      expect(await findAccessibilityViolations(page)).toEqual([]);
      // Content wider than the window would raise scrollWidth above it: an element 420 pixels wide
      // at a width of 390 gives 420, and the page would scroll sideways.
      expect(await page.evaluate(() => document.documentElement.scrollWidth)).toBe(width);
    }
  },
);
