import axe from 'axe-core';
import {
  type Browser,
  type BrowserContext,
  type BrowserContextOptions,
  chromium,
  type Locator,
  type Page,
  type Request,
} from 'playwright-core';
import { expect, onTestFinished } from 'vitest';
import './builtClient.ts';
import { freePort } from './freePort.ts';
import { removeFeatures, unsupportedInScripts } from './oldestBrowsers.ts';
import { findProgram } from './programs.ts';
import { startServer } from './serverProcess.ts';

/** Starts a separate server with its own database, and returns its port. It ends when the test has finished. */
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

// Process isolation by opener policy would start a second process for every tab.
const FLAGS = ['--no-sandbox', '--disable-features=CrossOriginOpenerPolicy'];

/** The browser, which all tests of a process share. */
let running: Promise<Browser> | undefined;

/** Requests that have failed, or whose response has arrived completely. */
const endedRequests = new WeakSet<Request>();

export interface Device extends BrowserContextOptions {
  /** Needed in concurrent tests, from the context of the test: there the global function does not work. */
  onTestFinished?: (close: () => Promise<void>) => void;
}

/** Opens a new browser context, as on a new device, until the test has finished. Lacks what old browsers lack. */
export async function openBrowser({
  onTestFinished: onFinished = onTestFinished,
  ...options
}: Device = {}): Promise<BrowserContext> {
  running ??= chromium.launch({ executablePath: findProgram('browser'), args: FLAGS });
  const browser = await running;
  const context = await browser.newContext({ reducedMotion: 'reduce', ...options });
  context.setDefaultTimeout(60_000);
  await context.addInitScript(removeFeatures, unsupportedInScripts);
  context.on('requestfinished', request => endedRequests.add(request));
  context.on('requestfailed', request => endedRequests.add(request));
  onFinished(() => context.close());
  return context;
}

/** Types into a search field (combobox) and chooses the first option with this text. */
export async function searchAndChoose(page: Page, label: string, text: string): Promise<void> {
  await page.getByLabel(label).fill(text);
  await page.getByRole('option', { name: text }).first().click();
}

/** Waits until the page has handled its resize and scroll events, which come with the next frame. */
export const renderFrames = (page: Page) =>
  page.evaluate(
    () => new Promise(resolve => requestAnimationFrame(() => requestAnimationFrame(() => resolve(null)))),
  );

/**
 * Waits until the page has shown the responses to all of its requests. The load state `networkidle` may be reached long
 * before, when a slow page pauses between its scripts and its first requests.
 */
export async function untilAnswered(page: Page) {
  const findOpenRequests = async () => {
    await renderFrames(page);
    const requests = await page.requests();
    return requests.filter(each => !endedRequests.has(each)).map(each => each.url());
  };
  await expect.poll(findOpenRequests).toEqual([]);
  await renderFrames(page);
}

/** Number of lines that the first word of a text takes; more than 1 if the word is broken. */
export const linesOfWord = (text: Locator): Promise<number> =>
  text.evaluate(({ firstChild }) => {
    const range = document.createRange();
    range.setStart(firstChild as Text, 0);
    range.setEnd(firstChild as Text, (firstChild as Text).data.search(/\s|$/));
    return range.getClientRects().length;
  });

/** Violations of accessibility rules on the page, found by axe; empty if there are none. */
export async function findAccessibilityViolations(page: Page): Promise<string[]> {
  await page.evaluate(axe.source);
  const results = await page.evaluate<axe.AxeResults>('axe.run()');
  return results.violations.map(({ id, nodes }) => `${id}: ${nodes.map(node => node.html).join(' ')}`);
}
