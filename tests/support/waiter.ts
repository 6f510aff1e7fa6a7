import type { Page } from 'playwright-core';

/** The amount after these words in a text, as in "Cambio $ 12.500"; 0 if there is none. */
export function sumAfter(words: string, text: string): number {
  const [, amount = '0'] = new RegExp(`${words}\\s*\\$\\s?([\\d.]+)`).exec(text) ?? [];
  return Number(amount.replaceAll('.', ''));
}

/** Brings a window to the front. Dispatches `visibilitychange` too, because headless browsers never hide a window. */
export async function returnToWindow(page: Page) {
  await page.bringToFront();
  await page.evaluate(() => document.dispatchEvent(new Event('visibilitychange', { bubbles: true })));
}

/** Time between two keys of a user. The client ignores Enter on a control that has only just got the focus. */
export const PRESS_INTERVAL_MS = 400;

/** Moves the mouse away and waits, so that the next press counts on a control that has only just appeared. */
export async function pauseBetweenPresses(page: Page) {
  await page.mouse.move(0, 0);
  await page.waitForTimeout(PRESS_INTERVAL_MS);
}

export type Waiter = ReturnType<typeof aWaiter>;

/**
 * Page object of the counter (`/pos-sale/…`): orders, charges and reads receipts like a cashier. Amounts that it
 * returns are those that the screen shows.
 */
export function aWaiter(page: Page) {
  const main = page.getByRole('main');
  const button = (name: string | RegExp) =>
    page.getByRole('button', { name, exact: true }).filter({ visible: true });
  const press = (name: string | RegExp) => button(name).last().click();
  /** Button that charges the current order. Hidden while a dialog is open or a sale is being sent. */
  const charge = button(/^(Cobrar pedido|Devolver|Guardar cambios|Enviar de nuevo)/);
  const receipt = page.getByRole('dialog').filter({ has: page.getByRole('article') });

  /** Returns the change on the receipt, and closes the receipt. */
  const readChange = async () => {
    await receipt.waitFor();
    const change = sumAfter('Cambio', await receipt.innerText());
    await page.keyboard.press('Escape');
    await receipt.waitFor({ state: 'detached' });
    return change;
  };

  /**
   * Charges the current order in cash: the exact amount, or a larger `note`. Returns the amount without the change; 0
   * if the sale was not stored.
   */
  const collect = async (note?: number) => {
    const way = button(/^Cobrar \$/);
    const received = page.getByLabel('Recibido para cambio');
    let asked = sumAfter('Cobrar pedido', await charge.innerText());
    await charge.click();
    await way.or(received).or(receipt).first().waitFor();
    if (await way.isVisible()) {
      asked = sumAfter('Cobrar', await way.innerText());
      await way.click();
    }
    // When a sale is sent again, there is no form for the amount.
    if (!(await receipt.isVisible())) {
      if (note) await received.fill(`${note}`);
      await press('Cobrar');
    }
    await charge.or(receipt).first().waitFor();
    return (await receipt.isVisible()) ? (note ?? asked) - (await readChange()) : 0;
  };

  const showTables = async () => {
    if (!(await button(/^Ocultar mesas/).isVisible())) await press(/^Mesas/);
  };

  /** Opens the first table that is not shown. Returns false if there is no other one. */
  const openNextTable = async () => {
    await showTables();
    const [next] = await main.locator('.sale-tabs button:not([aria-current]) .name').all();
    await next?.click();
    return next !== undefined;
  };

  return {
    page,
    main,
    button,
    press,
    charge,
    readChange,
    collect,

    returnToWindow: () => returnToWindow(page),

    /** Adds products to the current order, by name. */
    async order(...products: string[]) {
      const shelf = page.getByRole('region', { name: 'Productos' });
      // On phones, a button opens the products.
      const way = button(/^(Productos|Agregar producto)$/);
      for (const product of products) {
        await charge.waitFor();
        if (await way.first().isVisible()) {
          await way.last().click();
          await pauseBetweenPresses(page);
        }
        await shelf.getByRole('button', { name: new RegExp(product) }).click();
      }
    },

    /** Switches to the table with this name. */
    async openTable(table: string) {
      await showTables();
      await press(new RegExp(`^${table}(?!\\d)`));
      await main.getByRole('heading', { name: table }).waitFor();
    },

    /** Charges all open accounts, with at most 12 attempts. Returns the sum. */
    async collectAll() {
      let sum = 0;
      for (let tries = 0; tries < 12; tries += 1) {
        if (/[1-9]|Guardar/.test(await charge.innerText())) sum += await collect();
        else if (!(await openNextTable())) break;
      }
      return sum;
    },

    /** Splits the last line of the order among this many persons. */
    async share(persons: number) {
      await press('Dividir producto');
      await page.getByLabel('Personas a crear').fill(`${persons}`);
      await press('Repartir entre personas');
    },
  };
}
