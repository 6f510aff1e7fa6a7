/*
 * Plays an impatient user on a bad network, and checks that what the screens said about each sale
 * and payment agrees with what the server stored. In each round one page pays on an account while
 * another sells a dish, as `disturb` drops, delays or repeats their requests and a power cut may
 * interrupt both. The pages share one browser context, and so its local storage. Outcomes seen on
 * a screen go into `reported`, where a later one replaces an earlier one. At the end the network
 * recovers, open requests are settled, and `reported` is compared with the records.
 */
import type { BrowserContext, Page, Route } from 'playwright-core';
import { expect, test } from 'vitest';
import { dice } from '../support/dice.ts';
import { anOpenShop } from '../support/shop.ts';
import { cutPower, readLocalStorage, visit } from '../support/visit.ts';

/** Set these variables for a longer run or another random sequence. */
const SEED = Number(process.env.SEED ?? 11);
/**
 * Also sets the number of dishes and the time limit of the test: 4 rounds may take 4 × 150 000 ms,
 * which is ten minutes.
 */
const ROUNDS = Number(process.env.ROUNDS ?? 4);

const screenOf = async (page: Page) =>
  (await page.locator('body').innerText()).replaceAll(/\s+/g, ' ').slice(0, 700);
const pause = (time: number) => new Promise(resolve => setTimeout(resolve, time));

test(
  `the results shown on the screens match the stored records (seed ${SEED}, ${ROUNDS} rounds)`,
  async () => {
    // Requests and both tasks draw from this one sequence, so their timing decides who gets which
    // value, even with the same seed. Repeating a value in a call makes it more likely.
    const pick = dice(SEED);
    // One dish for each round and one for the sale at the end, so a dish name identifies its sale.
    // Starting at 100 keeps a name from being part of another, as "Plato 1" would be of "Plato
    // 10", which matters for the `includes` checks on receipts.
    const menu = Array.from({ length: ROUNDS + 1 }, (_, round) => `Plato ${100 + round}`);
    const shop = await anOpenShop({
      products: [{ name: 'Fiesta', price: 9_000_000 }, ...menu.map(name => ({ name, price: 3000 }))],
    });
    const { owner, products, terminal_id } = shop;
    // The debt of 9 000 000 is far larger than all the payments, which are 1000 + 2000 + 3000 +
    // 4000 in four rounds, so the account stays open.
    const { sale_id } = await shop.lend(products[0] ?? 0, 1);

    /** How often each sale or payment was stored, according to the screens: 0 or 1. */
    const reported = new Map<string, number>();
    const log: string[] = [];
    const report = (deed: string, times: number, how: string) => {
      log.push(`${deed} ${times} ${how}`);
      reported.set(deed, times);
    };

    const disturb = async (route: Route) => {
      // Reading is left alone, so the faults hit the requests that can change something.
      if (route.request().method() === 'GET') return route.continue();
      const isQuestion = route.request().url().includes('/sent-sales/');
      const outcome = isQuestion
        ? pick('lost', 'lost', 'answer lost', 'arrives', 'late')
        : pick('arrives', 'late', 'lost', 'lost', 'answer lost', 'answer lost', 'twice');
      // The server never sees this request. With "answer lost" it does handle the request, but the
      // page gets the same kind of failure and cannot tell the two apart.
      if (outcome === 'lost') return route.abort();
      if (outcome === 'late') await pause(pick(100, 400));
      // The first answer is dropped and the same request is sent again, so the server has to
      // recognise the repetition.
      if (outcome === 'twice') await route.fetch();
      const response = await route.fetch();
      await pause(pick(0, 100));
      return outcome === 'answer lost' ? route.abort() : route.fulfill({ response });
    };

    let page = await visit('/health', { person: owner });
    const device: BrowserContext = page.context();
    device.setDefaultTimeout(15_000);
    // Simulates plain HTTP, where browsers have no Web Locks. Most shops use it.
    await device.addInitScript(() => Reflect.deleteProperty(Navigator.prototype, 'locks'));
    // Simulates an unstable network: the client sends pending requests on each "online" event.
    await device.addInitScript(() => setInterval(() => window.dispatchEvent(new Event('online')), 300));
    // State before the first start, when there is no durable copy yet, as right after an update.
    let written = await readLocalStorage(page);
    // An object that the route handler reads at each request, so the faults can be switched off
    // later without a new route.
    const isBad = { now: true };
    // Errors are swallowed, because a page can close while its request is still being delayed.
    await device.route('**/api/**', route =>
      (isBad.now ? disturb(route) : route.continue()).catch(() => undefined),
    );

    /** Double-clicks the buttons of the outbox notices, and records the outcome that they show. */
    const readNotices = async (from: Page) => {
      // The limit ends the loop even if "Ver el siguiente aviso" keeps leading round to notices
      // that this user cannot decide.
      for (let read = 0; read < 4; read += 1) {
        const notice = from
          .getByRole('status')
          .filter({ hasText: /Entendido|Descartar|\d de \d/ })
          .first();
        if (!(await notice.isVisible())) return;
        const text = await notice.innerText();
        // Skips notices without a decision for this user.
        if (!/Entendido|Descartar/.test(text)) {
          await notice.getByRole('button', { name: 'Ver el siguiente aviso' }).click({ timeout: 1000 });
          continue;
        }
        const deed = /Abono de [\d.]+/.exec(text)?.[0] ?? '';
        // Sending again records nothing, since the outcome is still open. A later notice then says
        // whether the payment was stored.
        const choice = /Enviar de nuevo/.test(text)
          ? pick('Enviar de nuevo', 'Enviar de nuevo', 'Descartar')
          : 'Entendido';
        // The outcome is recorded after this click. If the click fails, the notice stays
        // unrecorded and can be read again.
        await notice.getByRole('button', { name: choice }).dblclick({ timeout: 1000 });
        if (choice === 'Entendido') report(deed, 1, text);
        if (choice === 'Descartar') report(deed, 0, text);
      }
    };

    const payOnAccount = async (at: Page, round: number) => {
      // The amount identifies the payment: round 2 pays "3.000", which is stored as 3000 and
      // turned back into "Abono de 3.000" for the comparison.
      const amount = `${round + 1}.000`;
      const deed = `Abono de ${amount}`;
      await readNotices(at);
      await at.getByRole('button', { name: 'Abonar', exact: true }).first().click();
      const dialog = at.getByRole('dialog');
      await at.getByLabel('Valor del abono').fill(amount);
      const confirm = dialog.locator('button[type=submit]');
      await confirm.dblclick();
      for (;;) {
        // Reads everything in one step, so that the parts belong to the same state.
        const state = await at.evaluate(() => {
          const dialog = document.querySelector('[role=dialog]');
          const isFree = (name: string) =>
            [...(dialog?.querySelectorAll('button') ?? [])].some(
              button => button.matches(name) && /Cancelar|abono/.test(button.textContent) && !button.disabled,
            );
          if (!dialog) return 'stored';
          if (isFree('[type=submit]')) return 'not stored';
          return isFree('[type=button]') ? 'unknown' : 'sending';
        });
        if (state === 'stored') return report(deed, 1, 'the dialog has closed');
        if (state === 'not stored') {
          report(deed, 0, 'the dialog says so');
          if (pick(true, false, false)) return at.keyboard.press('Escape');
          // Withdraws the 0 before trying again. Otherwise a power cut during the new attempt
          // would leave a claim that may no longer be true.
          reported.delete(deed);
          await confirm.dblclick();
        }
        if (state === 'unknown' && pick(true, false)) {
          reported.delete(deed);
          // The payment may still be stored, so its outcome stays open.
          return at.keyboard.press('Escape');
        }
        await pause(50);
      }
    };

    /** Orders a dish, and presses the next button until its receipt is shown. */
    const sell = async (at: Page, round: number, maxTries = 200) => {
      const dish = menu[round] ?? '';
      const tile = at
        .getByRole('region', { name: 'Productos' })
        .getByRole('button', { name: dish, disabled: false });
      let isOrdered = false;
      // Each try waits 50 ms, so 200 tries take at least 10 seconds. Running out of tries is
      // logged and not thrown.
      for (let tries = 0; tries < maxTries; tries += 1) {
        await pause(50);
        const receipt = await at.evaluate(() => {
          const receipt = document.querySelector('[role=dialog] article');
          if (receipt) return receipt.textContent;
          const buttons = [...document.querySelectorAll<HTMLButtonElement>('[role=dialog] button, .charge')];
          // Matches come in document order, so the last enabled button wins. It is clicked twice
          // at once, like a double click, and this must not produce a second sale.
          const next = buttons.findLast(
            button => !button.disabled && /^(Cobrar|Enviar de nuevo|Ver recibo)/.test(button.textContent),
          );
          next?.click();
          next?.click();
          return '';
        });
        if (receipt) {
          // One receipt can list dishes from several rounds, when an order from before a power cut
          // is charged together with a newer one.
          for (const name of menu) if (receipt.includes(name)) report(name, 1, 'receipt');
          await at.keyboard.press('Escape');
          if (receipt.includes(dish)) return;
        }
        // The dish may already be in the order from before a power cut.
        isOrdered ||= await at.locator('.cart').getByText(dish).first().isVisible();
        // Orders from before are charged first.
        if (!isOrdered && (await tile.isVisible())) {
          // Dispatched as an event: browsers do not render a page behind another window, so a mouse click would wait.
          const pressing = tile.dispatchEvent('click', {}, { timeout: 1000 });
          // A failed press counts as not ordered, so the next try repeats it.
          isOrdered = await pressing.then(
            () => true,
            () => false,
          );
        }
      }
      log.push(`stuck at ${dish}: ${await screenOf(at)}`);
    };

    const open = async () => {
      const [counter, office] = [page, await device.newPage()];
      await Promise.all([counter.goto(`/pos-sale/${terminal_id}`), office.goto('/credit-accounts')]);
      return { counter, office };
    };

    let { counter, office } = await open();
    for (let round = 0; round < ROUNDS; round += 1) {
      const ignore = (error: Error) =>
        log.push(`${round}: ${error.message.split('\n').slice(0, 4).join(' ')}`);
      const deeds = Promise.all([
        payOnAccount(office, round).catch(ignore),
        sell(counter, round).catch(ignore),
      ]);
      if (pick(true, false)) {
        // The varying delay lets the cut fall into different stages of the sale and the payment.
        await pause(pick(200, 500, 900, 1500));
        await office.close();
        page = counter;
        log.push(`${round}: power cut`);
        await cutPower(counter, written);
        // Both tasks have to end before new pages open, or they would go on pressing buttons next
        // to the following round.
        await deeds;
        ({ counter, office } = await open());
      }
      await deeds;
      await readNotices(office).catch(ignore);
      // Saved in some rounds and not in others, so a power cut can go back to a state that is more
      // than one round old.
      if (pick(true, false)) written = await readLocalStorage(counter);
    }

    // The network is stable again, and all pending requests are settled.
    isBad.now = false;
    await office.reload();
    await sell(counter, ROUNDS, 2000);
    expect(reported.get(menu[ROUNDS] ?? ''), log.join('\n')).toBe(1);
    // Lists the requests that are still waiting in local storage, with the text on the screen to
    // explain a failure. Entries that have an `account` are left out.
    const unread = async () => {
      await readNotices(office);
      const left = await office.evaluate(() =>
        Object.entries(localStorage)
          .filter(([key]) => key.startsWith('sent:'))
          .map(([, text]) => JSON.parse(text))
          .flatMap(({ account, title, fate }) => (account ? [] : `${title}: ${fate.state}`)),
      );
      return left.length > 0 ? [...left, await screenOf(office)] : [];
    };
    await expect.poll(unread, { message: log.join('\n') }).toEqual([]);

    const { payments } = (await owner.get(`/api/pos-sales/${sale_id}`)).body.data;
    const sales = (await owner.get('/api/pos-sales?limit=1000')).body.data;
    const stored = new Map<string, number>();
    const add = (deed: string, times: number) => stored.set(deed, (stored.get(deed) ?? 0) + times);
    for (const { amount } of payments) add(`Abono de ${amount / 1000}.000`, 1);
    for (const { saleItems } of sales)
      for (const { product, quantity } of saleItems) add(product.name, quantity);
    const asTold = [...reported].map(([deed, times]) => [deed, times]);
    // Compares the deeds with a reported outcome. A payment that was left in an unknown state and
    // got no notice later makes no claim, so it is not checked here.
    expect(
      asTold.map(([deed]) => [deed, stored.get(`${deed}`) ?? 0]),
      log.join('\n'),
    ).toEqual(asTold);
    // This covers all stored deeds, with or without a report: none may exist twice.
    expect(
      [...stored].filter(([, times]) => times > 1),
      log.join('\n'),
    ).toEqual([]);
    if (process.env.SEED) console.log(log.join('\n'), Object.fromEntries(stored));
  },
  ROUNDS * 150_000,
);
