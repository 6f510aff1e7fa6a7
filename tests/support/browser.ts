import axe from 'axe-core';
import { type Browser, chromium, type Page } from 'playwright-core';
import { onTestFinished } from 'vitest';
import { freePort } from './freePort.ts';
import { findProgram } from './programs.ts';
import { startServer } from './serverProcess.ts';

/** A server on a new database, and a browser that nobody has used. Both go when the test has finished. */
export async function openBrowser(): Promise<{ browser: Browser; port: number }> {
  const port = await openServer();
  return { browser: await launchBrowser(), port };
}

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

/** A browser that nobody has used, for one test. */
export async function launchBrowser(): Promise<Browser> {
  const browser = await chromium.launch({ executablePath: findProgram('browser'), args: ['--no-sandbox'] });
  onTestFinished(() => browser.close());
  return browser;
}

/** Types into a field that searches many things, and takes the first that it finds. */
export async function find(page: Page, label: string, text: string): Promise<void> {
  await page.getByLabel(label).fill(text);
  await page.getByRole('option', { name: text }).first().click();
}

/** What keeps somebody from reading or using the page. */
export async function barriersOf(page: Page): Promise<string[]> {
  await page.evaluate(axe.source);
  const results = await page.evaluate<axe.AxeResults>('axe.run()');
  return results.violations.map(({ id, nodes }) => `${id}: ${nodes.map(node => node.html).join(' ')}`);
}
