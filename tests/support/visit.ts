import type { BrowserContextOptions, Page } from 'playwright-core';
import { launchBrowser } from './browser.ts';
import { address, type Person } from './server.ts';

interface Visit extends BrowserContextOptions {
  /** What the shell around the page has prepared. */
  shell?: () => void;
  /** Who is signed in. */
  person?: Person;
}

/** Opens a place of the client in a browser of its own. */
export async function visit(place: string, { shell, person, ...options }: Visit = {}): Promise<Page> {
  const browser = await launchBrowser();
  const context = await browser.newContext({ baseURL: address, ...options });
  context.setDefaultTimeout(10_000);
  if (shell) await context.addInitScript(shell);
  const page = await context.newPage();
  if (person) {
    await page.goto('/');
    await signIn(page, person);
  }
  await page.goto(place);
  return page;
}

/** Leaves the session of the person on the device; the next page finds it. */
export const signIn = (page: Page, { token, user }: Person) =>
  page.evaluate(
    session => {
      localStorage.setItem('token', session.token);
      localStorage.setItem('user', JSON.stringify(session.user));
    },
    { token, user },
  );
