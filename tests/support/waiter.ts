import type { Page } from 'playwright-core';

/** The sum that stands on the screen after some words, as in "Cambio $ 12.500"; 0 where there is none. */
export function sumAfter(words: string, text: string): number {
  const [, amount = '0'] = new RegExp(`${words}\\s*\\$\\s?([\\d.]+)`).exec(text) ?? [];
  return Number(amount.replaceAll('.', ''));
}

/** Looks at the window again. A browser without a head never hides one, so it has to be told. */
export async function comeBack(page: Page) {
  await page.bringToFront();
  await page.evaluate(() => document.dispatchEvent(new Event('visibilitychange', { bubbles: true })));
}

/** How long a hand needs from one button to the next. What comes sooner counts as a double press. */
export const HAND = 400;

/** Whoever presses the same button again has read what came of it. */
export const readOn = (page: Page) => page.waitForTimeout(HAND);

export type Waiter = ReturnType<typeof aWaiter>;

/** Somebody at a window of the counter, who presses what it offers and believes what it says. */
export function aWaiter(page: Page) {
  const main = page.getByRole('main');
  const button = (name: string | RegExp) =>
    page.getByRole('button', { name, exact: true }).filter({ visible: true });
  const press = (name: string | RegExp) => button(name).last().click();
  /** Ends the order in front. A dialog hides it, and so does a sale on its way. */
  const charge = button(/^(Cobrar pedido|Devolver|Guardar cambios|Enviar de nuevo)/);
  const receipt = page.getByRole('dialog').filter({ has: page.getByRole('article') });

  /** What the guest gets back of the money, as the receipt says it. */
  const readChange = async () => {
    await receipt.waitFor();
    const change = sumAfter('Cambio', await receipt.innerText());
    await page.keyboard.press('Escape');
    await receipt.waitFor({ state: 'detached' });
    return change;
  };

  /** Takes what the screen asks for, or a larger note, and tells what is kept of it: nothing if it was refused. */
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
    // What is sent again was typed before.
    if (!(await receipt.isVisible())) {
      if (note) await received.fill(`${note}`);
      await press('Cobrar');
    }
    await charge.or(receipt).first().waitFor();
    return (await receipt.isVisible()) ? (note ?? asked) - (await readChange()) : 0;
  };

  return {
    page,
    main,
    button,
    press,
    charge,
    readChange,
    collect,

    look: () => comeBack(page),

    async order(...products: string[]) {
      const shelf = page.getByRole('region', { name: 'Productos' });
      // A phone has no room for them beside the order.
      const way = button(/^(Productos|Agregar producto)$/);
      for (const product of products) {
        await charge.waitFor();
        if (await way.first().isVisible()) {
          await way.last().click();
          await page.waitForTimeout(HAND);
        }
        await shelf.getByRole('button', { name: new RegExp(product) }).click();
      }
    },

    async turnTo(table: string) {
      if (!(await button(/^Ocultar mesas/).isVisible())) await press(/^Mesas/);
      await press(new RegExp(`^${table}(?!\\d)`));
      await main.getByRole('heading', { name: table }).waitFor();
    },

    /** Charges one account after another, until nobody owes anything or the screen gets no further. */
    async collectAll() {
      let sum = 0;
      for (let tries = 0; tries < 12; tries += 1) {
        if (!/[1-9]|Guardar/.test(await charge.innerText())) break;
        sum += await collect();
      }
      return sum;
    },

    /** Shares the last line of the order among persons. */
    async share(persons: number) {
      await press('Dividir producto');
      await page.getByLabel('Personas a crear').fill(`${persons}`);
      await press('Repartir entre personas');
    },
  };
}
