/*
 * Drives the client in browser pages whose `window` carries mock native shells, or whose viewport
 * changes as if an on-screen keyboard had opened. The functions passed as `shell` work on the
 * page's own `window`, and leave there what the tests later read or trigger through
 * `page.evaluate`. The keyboard tests run from two tables: PHONES tells how a keyboard opens and
 * closes, KEYBOARD_STEPS what to press, type and see. The steps for a phone share one shop, one
 * sign-in and one cash session, so their order matters.
 */
import type { Page } from 'playwright-core';
import { expect, test } from 'vitest';
import { findAccessibilityViolations, renderFrames, untilAnswered } from '../support/browser.ts';
import { servePhoneClient } from '../support/phoneClient.ts';
import { anOwner } from '../support/server.ts';
import { anOpenShop } from '../support/shop.ts';
import { fill, fillRegistration, fillSignIn, press, signIn, visit } from '../support/visit.ts';
import { pauseBetweenPresses } from '../support/waiter.ts';

/** Simulates the phone app, connected to the server of another device. */
function joinedPhone() {
  // sessionStorage survives a reload, so the address of the other server is planted on the first
  // load only. Without this mark, the reload that brings the client back to its own server would
  // plant it again.
  if (!sessionStorage.getItem('seen')) {
    localStorage.setItem('lumidora:workspaceServerBaseUrl', 'http://other.example:3005');
    sessionStorage.setItem('seen', '1');
  }
  // Each load of the page starts again at false. After 'Actualizar sistema' the client therefore
  // has to switch the power mode on once more.
  let isAwake = false;
  const LumidoraServerPower = {
    async setServerPowerMode({ enabled }: { enabled: boolean }) {
      isAwake = enabled;
    },
    getStatus: async () => ({ enabled: isAwake }),
    async openExternalUrl() {},
  };
  window.Capacitor = { isNativePlatform: () => true, Plugins: { LumidoraServerPower } };
  // Reports the start as finished at once, and without an error.
  window.nodejs = { start: (_entry, done) => done() };
}

test('a phone that was connected to another server creates a company on its own server, and keeps that running', async () => {
  const page = await visit('/register', {
    baseURL: await servePhoneClient(),
    shell: joinedPhone,
    userAgent: 'Mozilla/5.0 (Linux; Android 14)',
    viewport: { width: 390, height: 844 },
  });
  // The client returns to its own server by loading itself again.
  await page.waitForFunction(() => performance.getEntriesByType('navigation')[0]?.toJSON().type === 'reload');
  await untilAnswered(page);
  const account = await fillRegistration(page, 'Tienda Rosa');
  await page.getByRole('heading', { name: 'Bienvenido/a de Nuevo' }).waitFor();
  await fillSignIn(page, account);
  await page.getByRole('button', { name: 'Servidor activo' }).waitFor();
  // The wait for `load` begins before the press, so a fast reload cannot slip past it.
  await Promise.all([page.waitForEvent('load'), press(page, 'Actualizar sistema')]);
  await page.getByRole('button', { name: 'Servidor activo' }).waitFor();
});

test('a new phone starts its own server', async () => {
  const page = await visit('/', {
    baseURL: await servePhoneClient(),
    // Records the script that should start and never calls back: the test is over once the client
    // has asked for its server.
    shell: () => {
      window.nodejs = { start: entry => Object.assign(window, { started: entry }) };
    },
  });
  await page.waitForFunction(() => 'started' in window && window.started === 'main.js');
});

/** Mock of the desktop shell: recorded calls, and functions that send its events. */
interface Desktop {
  installed: string[];
  tellProgress: (progress: object) => void;
  switchTerminal: (event: { message: string }) => void;
}

function desktopShell() {
  // The cast hides that `tellProgress` and `switchTerminal` are missing until the client
  // subscribes. A test that calls them earlier gets a TypeError.
  const shell = { installed: [] } as unknown as Desktop;
  // Exposes the same object that the functions below fill, so later listeners and addresses are
  // visible from the test.
  Object.assign(window, { shell });
  window.lumidoraDesktop = {
    update: {
      // Never resolves, because the installation ends the app.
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

test('the desktop shell opens each terminal in its own window, and installs no update from an unsafe address', async () => {
  const { owner } = await anOpenShop();
  const page = await visit('/clients', { person: owner, shell: desktopShell });
  // Holds the list of terminals back until `answer()` is called, which gives the test time to look
  // at the waiting button and press it again.
  const { promise: isAnswered, resolve: answer } = Promise.withResolvers<void>();
  await page.route('**/api/pos-terminals?limit=100*', async route => {
    await isAnswered;
    await route.continue();
  });
  const sell = page.getByRole('button', { name: 'Vender', exact: true });
  // Listening starts before the press, because a popup that opens earlier would not be reported to
  // a later wait.
  const opening = page.waitForEvent('popup');
  await sell.click();
  // The list of terminals is on its way: the button says so, and a second press opens no second window.
  expect(await sell.getAttribute('aria-busy')).toBe('true');
  // `force` skips Playwright's checks of whether the button can be pressed, which might otherwise
  // wait for as long as the button is busy.
  await sell.click({ force: true });
  answer();
  const counter = await opening;
  await counter.getByRole('button', { name: /Arroz/ }).waitFor();
  // The portal and one counter: a second window from the second press would make three pages.
  expect(page.context().pages()).toHaveLength(2);
  // Browsers throttle a page behind another window.
  await counter.close();
  expect(new URL(page.url()).pathname).toBe('/clients');

  await page.evaluate(() => {
    const { shell } = window as unknown as { shell: Desktop };
    shell.switchTerminal({ message: 'Ahora en la Caja 2' });
  });
  await page.getByText('Ahora en la Caja 2').waitFor();

  // The route handler reads this variable at each request. The first answer therefore carries the
  // http address, and the answer after the reassignment and reload carries the https one.
  let downloadUrl = 'http://updates.example/vantiro.exe';
  await page.route('**/api/app-version?*', route => {
    const data = { platform: 'windows', updateRequired: true, currentVersion: '9.0.0', downloadUrl };
    return route.fulfill({ json: { success: true, data } });
  });
  // The route was added after the first load, so the client has to load again to receive this
  // answer.
  await page.reload();
  await press(page, 'Descargar e instalar');
  await page.getByText('El enlace de descarga no es seguro.').waitFor();
  // The update is marked as required, so the dialog has to outlast Escape.
  await page.keyboard.press('Escape');
  await page.getByRole('dialog', { name: 'Actualizacion requerida' }).waitFor();

  // Looks the array up in the page at each call. A reload creates a new `shell`, so the result
  // covers installations since the last load only.
  const installed = () => page.evaluate(() => (window as unknown as { shell: Desktop }).shell.installed);
  expect(await installed()).toEqual([]);
  downloadUrl = 'https://updates.example/vantiro.exe';
  await page.reload();
  await press(page, 'Descargar e instalar');
  await expect.poll(installed).toEqual([downloadUrl]);
  const tell = (state: string, progress: number) =>
    page.evaluate(
      report => {
        const { shell } = window as unknown as { shell: Desktop };
        // These are 5,242,880 of 12,582,912 bytes, which the page has to show as '5.0 MB de 12
        // MB'. They are the same in each report, even at 100 percent. They are built inside the
        // page function, which receives only `state` and `progress` from the test.
        const [downloadedBytes, totalBytes] = [5 * 1024 ** 2, 12 * 1024 ** 2];
        shell.tellProgress({ ...report, downloadedBytes, totalBytes, message: '' });
      },
      { state, progress },
    );
  await tell('downloading', 42);
  await page.getByText('Descargando actualizacion 42%').waitFor();
  await page.getByText('5.0 MB de 12 MB').waitFor();
  const button = (name: string) => page.getByRole('button', { name, exact: true });
  await button('Descargando 42%').waitFor();
  await tell('downloaded', 100);
  await button('Descarga completa').waitFor();
  await tell('installing', 100);
  await button('Abriendo actualizacion').waitFor();
});

/** Simulates a desktop window without a title bar, whose buttons the page has to show. */
function framelessWindow() {
  const asked: string[] = [];
  // Does nothing until the page subscribes, so `toggleMaximize` can be called at any time.
  let tellWindow = (_state: { isMaximized: boolean }) => {};
  // Builds a function that only notes its name, so the test can tell which button reached the
  // shell.
  const ask = (name: string) => () => asked.push(name);
  Object.assign(window, { asked });
  window.lumidoraDesktop = {
    windowControls: {
      // This answer stays false even after maximizing. The change to 'Restaurar ventana' can only
      // come from the event that `toggleMaximize` sends.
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
      // Forward is never possible here, which is why the test expects 'Ir adelante' to be
      // disabled. Back depends on the real history of the tab.
      getState: async () => ({ canGoBack: history.length > 1, canGoForward: false }),
      back: async () => history.back(),
      reload: () => location.reload(),
    },
  };
}

test('the desktop window has its menu and its buttons on every screen, and above every dialog', async () => {
  const owner = await anOwner();
  const page = await visit('/clients', { person: owner, shell: framelessWindow, bypassCSP: true });
  await page.getByRole('heading', { name: 'Gestión de Clientes' }).waitFor();
  await press(page, 'Abrir menu del portal');
  expect(await findAccessibilityViolations(page)).toEqual([]);
  await page.getByRole('menuitem', { name: 'Ubicaciones' }).click();
  await page.getByRole('heading', { name: 'Gestión de Ubicaciones' }).waitFor();
  await press(page, 'Maximizar ventana');
  await page.getByRole('button', { name: 'Restaurar ventana' }).waitFor();
  expect(await page.getByRole('button', { name: 'Ir adelante' }).isDisabled()).toBe(true);
  await press(page, 'Volver atras');
  await page.getByRole('heading', { name: 'Gestión de Clientes' }).waitFor();

  await page.getByRole('button', { name: 'Añadir Cliente' }).first().click();
  await fill(page, 'Nombre del Cliente *', 'Doña Rosa');
  // Found by label: behind a modal dialog, elements are not in the accessibility tree.
  await page.getByLabel('Minimizar ventana').click();
  // Maximizing and going back are not recorded by the mock, so a single entry shows that the press
  // got through the open dialog exactly once.
  expect(await page.evaluate(() => (window as unknown as { asked: string[] }).asked)).toEqual(['minimize']);
  // Using a window button must neither close the dialog nor lose what was typed in it.
  expect(await page.getByLabel('Nombre del Cliente *').inputValue()).toBe('Doña Rosa');
  await press(page, 'Cancelar');

  // The reload indicator is visible for less than a second. Polling could miss it on a busy machine.
  await page.addInitScript(() => {
    // Leaves a mark on `window` that stays after the indicator has gone, so the test can look for
    // it at leisure.
    const look = () =>
      document.querySelector('.window-reload') && Object.assign(window, { hasToldReload: true });
    // Observes `document` itself, because `document.body` does not exist yet when an init script
    // runs.
    new MutationObserver(look).observe(document, { childList: true, subtree: true });
  });
  // The init script was added after the page had loaded, so it first runs in the document that
  // this reload creates. The mark therefore comes from the new page.
  await Promise.all([page.waitForEvent('load'), press(page, 'Recargar sistema')]);
  // Given as a string, the expression is evaluated in the page and TypeScript does not object to
  // the undeclared property.
  await page.waitForFunction('window.hasToldReload');
  await page.getByText('Actualizando sistema').waitFor({ state: 'detached' });
});

/**
 * Two ways for a keyboard to take space from a page 740 pixels high. On Android the window itself
 * shrinks to 370. On the iPhone the window keeps its height, and only `visualViewport` reports
 * that 370 pixels are visible from an offset of 120, which leaves the band from 120 to 490.
 */
const PHONES = [
  {
    phone: 'an Android phone, whose keyboard makes the page smaller',
    openKeyboard: (page: Page) => page.setViewportSize({ width: 360, height: 370 }),
    closeKeyboard: (page: Page) => page.setViewportSize({ width: 360, height: 740 }),
  },
  {
    phone: 'an iPhone, whose keyboard covers a page that has moved up',
    openKeyboard: (page: Page) =>
      page.evaluate(() => {
        const { visualViewport } = window;
        const configurable = true;
        // Own properties hide the getters that the browser defines on the prototype. They have to
        // be configurable, or `closeKeyboard` could not delete them.
        Object.defineProperties(visualViewport, {
          height: { value: 370, configurable },
          offsetTop: { value: 120, configurable },
        });
        // Redefining properties fires no event, so the page has to be told.
        visualViewport?.dispatchEvent(new Event('resize'));
      }),
    closeKeyboard: (page: Page) =>
      page.evaluate(() => {
        const { visualViewport } = window;
        // Deleting the own properties uncovers the browser's real values. `Object()` turns null
        // into an empty object, because `Reflect.deleteProperty` throws on anything that is not an
        // object.
        for (const name of ['height', 'offsetTop']) Reflect.deleteProperty(Object(visualViewport), name);
        visualViewport?.dispatchEvent(new Event('resize'));
      }),
  },
];

/**
 * One round of the keyboard test: go to the screen, make the presses, fill the field, open the
 * keyboard, press `submit` if there is one, then look for the texts.
 */
interface KeyboardStep {
  /** The sale screen by default. */
  screen?: string;
  /** Buttons that lead to the field, by the beginning of their names. */
  presses: string[];
  /**
   * Accessible name of the text box; a part of the name is enough.
   */
  field: string;
  text: string;
  /** Button that is pressed while the keyboard is open. */
  submit?: string;
  /** Texts that have to be visible above the keyboard then, if necessary after scrolling. */
  visible: string[];
}

/**
 * The order counts. The second step leaves a line with 50 units in the sale, which the third
 * removes first with 'Eliminar artículo'. The last step has to stay last, because the test goes on
 * in the dialog it leaves open. There, 3.000 with its sign changed is -3.000; a shortage of 4.000
 * then means that 1.000 was expected in the drawer.
 */
const KEYBOARD_STEPS: KeyboardStep[] = [
  { presses: ['Productos'], field: 'Buscar producto', text: 'arroz', visible: ['Arroz 8', 'Arroz 1'] },
  {
    presses: ['Productos', 'Arroz 1'],
    field: 'Cantidad',
    text: '50',
    submit: 'Cobrar pedido',
    visible: ['Necesitas 50 y hay', 'Arroz 1', 'Cobrar pedido'],
  },
  {
    presses: ['Eliminar artículo', 'Productos', 'Arroz 1', 'Cobrar pedido', 'Cobrar'],
    field: 'Recibido para cambio',
    text: '5.000',
    submit: 'Cobrar',
    visible: ['TOTAL:', 'Cambio'],
  },
  {
    screen: '/clients',
    presses: ['Añadir Cliente'],
    field: 'Dirección',
    text: 'Calle 1',
    visible: ['Nombre del Cliente *', 'Correo Electrónico', 'Crear Cliente'],
  },
  {
    screen: '/credit-accounts',
    presses: ['Abonar'],
    field: 'Valor del abono',
    text: '99.999',
    visible: ['El abono no puede ser mayor', 'Confirmar abono'],
  },
  {
    presses: ['Cerrar caja'],
    field: 'Cajón · Efectivo · Valor que tiene',
    text: '3.000',
    submit: 'Cajón · Efectivo · Cambiar el signo',
    visible: ['Resumen de cierre', 'falta $ 4.000', 'Observación de cierre'],
  },
];

/** True if the element is above the keyboard, and nothing covers it. Scrolls there if the user can. */
function isAboveKeyboard(element: Element) {
  element.scrollIntoView({ block: 'nearest' });
  // Without a visual viewport the visible band has no height, so the check fails instead of
  // passing by accident.
  const { offsetTop = 0, height = 0 } = window.visualViewport ?? {};
  const { x, top, bottom, width } = element.getBoundingClientRect();
  // Tests the centre of the element. A point outside the window gives null, and `contains(null)`
  // is false.
  const hit = document.elementFromPoint(x + width / 2, (top + bottom) / 2);
  // Presses pass through notifications, which are in front of everything.
  const isInFront = element.contains(hit) || element.closest('.toast') !== null;
  // Rounding forgives fractions of a pixel. With a band from 120 to 490, a top of 119.4 becomes
  // 120 and a bottom of 490.6 becomes 490, and both pass.
  return isInFront && Math.ceil(top) >= offsetTop && Math.floor(bottom) <= offsetTop + height;
}

/**
 * Unlike `isAboveKeyboard` this does not scroll, because its caller wants to know whether the page
 * has kept its position.
 */
const isInWindow = (element: Element) => {
  const { top, bottom } = element.getBoundingClientRect();
  return top >= 0 && bottom <= window.innerHeight;
};

test.each(PHONES)('every control is visible and reachable on $phone', async ({ openKeyboard }) => {
  const products = [1, 2, 3, 4, 5, 6, 7, 8].map(number => ({ name: `Arroz ${number}` }));
  const shop = await anOpenShop({ products });
  await shop.lend(shop.products[0] ?? 0, 1);
  const viewport = { width: 360, height: 740 };
  // Starts away from the client's screens, so that the route for the companies is in place before
  // the login screen loads.
  const page = await visit('/health', { viewport, hasTouch: true, isMobile: true });
  const pressButton = async (name: string) => {
    // Matches the beginning of the name, so 'Cobrar' also fits 'Cobrar pedido'; `last()` then
    // takes the match that comes last in the document. The name enters the pattern unescaped and
    // must not contain special characters.
    const button = page.getByRole('button', { name: new RegExp(`^${name}`) });
    await button.last().click();
    await pauseBetweenPresses(page);
  };
  const expectVisible = (text: string) => {
    const shown = page.getByText(text).filter({ visible: true }).last();
    // Each attempt scrolls and measures again, so a layout that is still moving gets time to
    // settle. The message names the text that stayed hidden.
    return expect.poll(() => shown.evaluate(isAboveKeyboard), { message: text }).toBe(true);
  };

  const data = [{ company_id: shop.company_id, name: 'Sol', is_active: true }];
  await page.route('**/login-companies', route => route.fulfill({ json: { success: true, data } }));
  await page.goto('/login');
  await page.getByLabel('Contraseña').focus();
  await openKeyboard(page);
  await fillSignIn(page, { email: shop.owner.email, password: 'wrong-1' });
  await expectVisible('Correo o contraseña incorrectos');
  const notice = await page.locator('.toast').boundingBox();
  const password = await page.getByLabel('Contraseña').boundingBox();
  // The lower edge of the notice has to be above the password field. If the notice has no box, the
  // sum is NaN and the comparison fails.
  expect(password?.y).toBeGreaterThan(Number(notice?.y) + Number(notice?.height));
  await signIn(page, shop.owner);

  for (const step of KEYBOARD_STEPS) {
    // Undoes the smaller window of the Android phone. The overrides of the iPhone vanish with the
    // next `goto`, because a new document has a `visualViewport` of its own.
    await page.setViewportSize(viewport);
    await page.goto(step.screen ?? `/pos-sale/${shop.terminal_id}`);
    for (const name of step.presses) await pressButton(name);
    await page.getByRole('textbox', { name: step.field }).fill(step.text);
    // `fill` has left the focus in the field, so the keyboard opens for that field.
    await openKeyboard(page);
    if (step.submit) await pressButton(step.submit);
    for (const text of step.visible) await expectVisible(text);
  }
  await pressButton('Cerrar caja');
  await page.getByRole('dialog').waitFor({ state: 'detached' });
  const { body } = await shop.owner.get(`/api/pos-cash/sessions/${shop.session_id}`);
  // The changed sign has reached the server: 3.000 was typed, and -3000 is stored.
  expect(body.data.totals).toMatchObject({ real_amount: -3000 });
});

test.each(PHONES)('a long form stays where the user has scrolled to on $phone', async phone => {
  const viewport = { width: 360, height: 740 };
  const person = await anOwner();
  const page = await visit('/products', { person, viewport, hasTouch: true, isMobile: true });
  // An empty list offers the same button once more.
  await page.getByRole('button', { name: 'Añadir Producto' }).first().click();
  const name = page.getByLabel('Nombre del Producto *');
  const last = page.getByRole('dialog').getByRole('textbox').last();
  await name.fill('Arroz');
  await phone.openKeyboard(page);
  await renderFrames(page);
  expect(await name.evaluate(isInWindow)).toBe(true);
  // The name field still has the focus here. Closing the keyboard must not pull the page back to
  // it from the place the user has scrolled to.
  await last.scrollIntoViewIfNeeded();
  await renderFrames(page);
  await phone.closeKeyboard(page);
  await renderFrames(page);
  expect(await last.evaluate(isInWindow)).toBe(true);
});
