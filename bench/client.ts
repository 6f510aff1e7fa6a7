/*
 * Builds the client, fills a new shop with 20,000 products and drives a real browser through it.
 * On the login page it adds up the size of the loaded scripts, which has to happen before the
 * sign-in, as later pages may load more. After the sign-in it measures on the sale page and the
 * inventory how long a press or a key takes until the next frame is painted. All steps share one
 * page, so their order matters: each measurement works on what the steps before it have opened and
 * put in the cart.
 */
import { execFileSync } from 'node:child_process';
import { DatabaseSync } from 'node:sqlite';
import { chromium } from 'playwright-core';
import { findProgram } from '../tests/support/programs.ts';
import { report } from './support/measure.ts';
import { databaseFile } from './support/newDatabase.ts';
import { owner } from './support/owner.ts';
import { openShop, openTerminal, post, server } from './support/server.ts';

// Size of the script before the sign-in, and response time of the user interface in a large shop.

const MAX_SCRIPT_KB = 150;
const PRODUCTS = 20_000;
const LOCATIONS = 4;
const MAX_REACTION_MS = 50;

execFileSync(process.execPath, ['scripts/buildClient.ts']);
const shop = await openShop();
const { terminal_id } = await openTerminal(shop);
// Counts from 2 because the opened shop already has its first location, so three are added.
for (let number = 2; number <= LOCATIONS; number += 1)
  await post('/api/locations', { name: `Shop ${number}` });
/**
 * The server has the same file open. With this timeout a locked database is waited for, up to five
 * seconds, instead of failing at once.
 */
const database = new DatabaseSync(databaseFile, { timeout: 5000 });
// Written directly, as 20,000 requests would take far longer. The last statement has no join
// condition on purpose: it pairs every product with every location, which gives 20,000 × 4 =
// 80,000 rows of stock.
database.exec(`
  WITH RECURSIVE numbers (number) AS (SELECT 1 UNION ALL SELECT number + 1 FROM numbers WHERE number < ${PRODUCTS})
  INSERT INTO products (company_id, name, selling_price, created_at, updated_at)
  SELECT 1, 'Product ' || number, 1000, '2026-01-01T00:00:00Z', '2026-01-01T00:00:00Z' FROM numbers;
  INSERT INTO inventory (location_id, product_id, quantity)
  SELECT location_id, product_id, 100 FROM products, locations`);
database.close();

const browser = await chromium.launch({ executablePath: findProgram('browser'), args: ['--no-sandbox'] });
const page = await browser.newPage({ viewport: { width: 1280, height: 800 } });
await page.goto(`${server.address}/login`);
const password = page.getByLabel('Contraseña');
await password.waitFor();
/**
 * `encodedBodySize` is the size before decompression, so this is what travels over the network.
 */
const bytes = await page.evaluate(() =>
  performance
    .getEntriesByType('resource')
    .filter(entry => entry.name.endsWith('.js'))
    .reduce((sum, entry) => sum + (entry as PerformanceResourceTiming).encodedBodySize, 0),
);
report(
  `Compressed script before signing in: ${(bytes / 1000).toFixed(0)} kB (at most ${MAX_SCRIPT_KB})`,
  bytes <= MAX_SCRIPT_KB * 1000,
);

await page.getByLabel('Correo Electrónico').fill(owner.email);
await password.fill(owner.password);
await password.press('Enter');
await page.waitForURL('**/dashboard');

/** Median time from the event to the next painted frame, in milliseconds. */
const timeOf = (selector: string, text = '') =>
  page.evaluate(
    async ([selector, text]) => {
      // The callback of `requestAnimationFrame` runs before the frame is painted. The timeout set
      // inside it fires afterwards, so the measured time includes the painting.
      const drawn = () => new Promise(resolve => requestAnimationFrame(() => setTimeout(resolve)));
      const target = document.querySelector<HTMLElement>(selector);
      // UI libraries such as React put their own `value` property on an input to notice changes.
      // The setter of the prototype goes around it, so that the event below counts as real typing.
      const setValue = Object.getOwnPropertyDescriptor(HTMLInputElement.prototype, 'value')?.set;
      const type = (letters: number) => {
        // Each round gives a different text: 'product 4' has nine letters, so rounds 0 to 8 type
        // 'p' up to the whole text, and round 9 starts again with 'p'.
        setValue?.call(target, text.slice(0, 1 + (letters % text.length)));
        target?.dispatchEvent(new Event('input', { bubbles: true }));
      };
      const times = [];
      for (let round = 0; round < 15; round += 1) {
        await drawn();
        const start = performance.now();
        if (text) type(round);
        else target?.click();
        await drawn();
        times.push(performance.now() - start);
      }
      // Index 7 is the middle of the 15 sorted times.
      return times.sort((a, b) => a - b)[7] as number;
    },
    [selector, text] as const,
  );

/** Median time until a pressed product is in the cart. Its presentations are only loaded at the first press. */
const timeUntilInCart = () =>
  page.evaluate(async () => {
    const drawn = () => new Promise(resolve => requestAnimationFrame(() => setTimeout(resolve)));
    const lines = () => document.querySelectorAll('.order .cart-line').length;
    const times = [];
    // Takes the second to the sixteenth tile, 15 in all, and presses each once. The first is left
    // for `timeOf('.tile')`, which presses the first match again and again.
    for (const tile of [...document.querySelectorAll<HTMLElement>('.tile')].slice(1, 16)) {
      await drawn();
      const before = lines();
      const start = performance.now();
      await new Promise<void>(resolve => {
        const observer = new MutationObserver(() => {
          if (lines() === before) return;
          observer.disconnect();
          resolve();
        });
        // Observes before the press, so that no change is missed, however soon the line appears.
        observer.observe(document.querySelector('.order') as Node, { childList: true, subtree: true });
        tile.click();
      });
      await drawn();
      times.push(performance.now() - start);
    }
    return times.sort((a, b) => a - b)[7] as number;
  });

const reactions: Record<string, number> = {};

await page.goto(`${server.address}/pos-sale/${terminal_id}`);
await page.locator('.tile').first().waitFor();
reactions['A press on a product that is not in the cart yet, until it stands there,'] =
  await timeUntilInCart();
reactions['A press on a product'] = await timeOf('.tile');
reactions['A key in the search'] = await timeOf('.products input', 'product 4');
await page.goto(`${server.address}/inventory-overview`);
// Without `exact`, 'Product 10' and others would match as well.
await page.getByText('Product 1', { exact: true }).first().waitFor();
reactions[`A key in the inventory at ${LOCATIONS} locations`] = await timeOf('.tools input', 'product 4');

for (const [name, time] of Object.entries(reactions)) {
  const limit = `(at most ${MAX_REACTION_MS})`;
  report(`${name} among ${PRODUCTS}: ${time.toFixed(0)} ms ${limit}`, time <= MAX_REACTION_MS);
}
await browser.close();
await server.kill();
