import axe from 'axe-core';
import {
  type Browser,
  type BrowserContext,
  type BrowserContextOptions,
  chromium,
  type Locator,
  type Page,
} from 'playwright-core';
import { onTestFinished } from 'vitest';
import './builtClient.ts';
import { freePort } from './freePort.ts';
import { lackingInScripts, takeAway } from './oldestBrowsers.ts';
import { findProgram } from './programs.ts';
import { startServer } from './serverProcess.ts';

/** A server on a new database, as another machine would run it. It goes when the test has finished. */
export async function openServer(): Promise<number> {
  const port = await freePort();
  const server = await startServer({
    DB_DIALECT: 'sqlite',
    DB_STORAGE: `${process.env.DB_STORAGE}.${port}`,
    PORT: `${port}`,
  });
  onTestFinished(() => server.kill());
  return port;
}

// A page that is kept apart from its opener would start a second process for every tab.
const FLAGS = ['--no-sandbox', '--disable-features=CrossOriginOpenerPolicy'];

let running: Promise<Browser> | undefined;

export interface Device extends BrowserContextOptions {
  /** From the context of a test that runs beside others. */
  onTestFinished?: (close: () => Promise<void>) => void;
}

/** A browser as on a new device, for one test. */
export async function openBrowser({
  onTestFinished: onFinished = onTestFinished,
  ...options
}: Device = {}): Promise<BrowserContext> {
  running ??= chromium.launch({ executablePath: findProgram('browser'), args: FLAGS });
  const browser = await running;
  const context = await browser.newContext({ reducedMotion: 'reduce', ...options });
  context.setDefaultTimeout(60_000);
  await context.addInitScript(takeAway, lackingInScripts);
  onFinished(() => context.close());
  return context;
}

/** Types into a field that searches many things, and takes the first that it finds. */
export async function find(page: Page, label: string, text: string): Promise<void> {
  await page.getByLabel(label).fill(text);
  await page.getByRole('option', { name: text }).first().click();
}

/** On how many lines the first word of a text stands. */
export const linesOfWord = (text: Locator): Promise<number> =>
  text.evaluate(({ firstChild }) => {
    const range = document.createRange();
    range.setStart(firstChild as Text, 0);
    range.setEnd(firstChild as Text, (firstChild as Text).data.search(/\s|$/));
    return range.getClientRects().length;
  });

/** What keeps somebody from reading or using the page. */
export async function barriersOf(page: Page): Promise<string[]> {
  await page.evaluate(axe.source);
  const results = await page.evaluate<axe.AxeResults>('axe.run()');
  return results.violations.map(({ id, nodes }) => `${id}: ${nodes.map(node => node.html).join(' ')}`);
}
