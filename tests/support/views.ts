import type { Page } from 'playwright-core';

/**
 * Crawler: opens a screen, and then each dialog, tab and panel that its buttons lead to. Yields the name of each view
 * while it is open. Buttons that store something are not pressed. Callers may resize the window in between.
 */
export async function* viewsOf(page: Page, address: string): AsyncGenerator<string> {
  const seen = new Set<string>();
  const pressed = new Set<string>();
  const waiting: string[][] = [[]];
  const size = page.viewportSize();
  for (const presses of waiting) {
    if (size) await page.setViewportSize(size);
    // Earlier presses may have removed a button on the way.
    if (!(await openView(page, address, presses))) continue;
    const { view, names } = await readView(page);
    if (new URL(page.url()).pathname !== address || seen.has(view)) continue;
    seen.add(view);
    yield [address, ...presses].join(' › ');
    for (const name of new Set(names).difference(pressed)) waiting.push([...presses, name]);
    for (const name of names) pressed.add(name);
  }
}

/**
 * Opens a screen in its initial state and presses these buttons in order. Returns false if one of them is missing.
 * Navigates within the client, by way of another screen, because a page load would take longer.
 */
export async function openView(page: Page, address: string, presses: readonly string[]): Promise<boolean> {
  for (const place of [address === '/profile' ? '/activities' : '/profile', address]) {
    await page.evaluate(async to => {
      // The previous screen stays until the code of the next one is loaded. `.standing` is common to all screens.
      const parts = document.querySelectorAll<HTMLElement>('main > :not(.standing), .sale');
      const hasLeft = () => [...parts].every(part => !part.isConnected);
      const isElsewhere = location.pathname !== to;
      history.pushState(null, '', to);
      dispatchEvent(new PopStateEvent('popstate'));
      while (isElsewhere && !hasLeft()) await new Promise(resolve => setTimeout(resolve, 20));
    }, place);
  }
  await readView(page);
  for (const name of presses) if (!(await press(page, name))) return false;
  return true;
}

async function press(page: Page, name: string): Promise<boolean> {
  const target = page.locator(`[data-press="${name.replaceAll('"', '\\"')}"]`).last();
  for (let looks = 0; looks < 20 && (await target.count()) === 0; looks += 1) await readView(page);
  if ((await target.count()) === 0) return false;
  await target.click();
  await readView(page);
  return true;
}

/**
 * Reads the top dialog, or else the screen, once its text no longer changes. `view` identifies it by its headings and
 * labels; `names` are the buttons that may be pressed, which get the name as `data-press`.
 */
const readView = (page: Page) =>
  page.evaluate(async () => {
    const findLayer = () =>
      [...document.querySelectorAll<HTMLElement>('.dialog, .menu')].at(-1) ??
      document.querySelector<HTMLElement>('.sale, main');
    const waiting = '.skeleton, .spinner, .preparing, [aria-busy=true]';
    let before: string | undefined;
    for (let quiet = 0; quiet < 3; quiet += 1) {
      await new Promise(resolve => setTimeout(resolve, 40));
      const text = findLayer()?.textContent;
      if (!text || text !== before || document.querySelector(waiting)) quiet = 0;
      before = text;
    }
    const layer = findLayer();
    const names = new Set<string>();
    const parts = layer?.querySelectorAll<HTMLElement>('button, label, h1, h2, h3, th, legend') ?? [];
    const view = [...parts]
      .filter(part => part.checkVisibility({ visibilityProperty: true }))
      .map(part => {
        const isOneOfMany = part.matches('button:not(.button, [role=tab])');
        const text = part.getAttribute('aria-label') ?? part.textContent;
        const name = isOneOfMany ? part.className || 'button' : text.replace(/[\d\s]+/g, ' ').trim();
        const isStep = part.matches(
          'button:enabled:not([type=submit], .dialog .primary), label:has([type=radio])',
        );
        if (isStep && name && !names.has(name)) {
          names.add(name);
          part.dataset.press = name;
        }
        return name;
      });
    return { view: [...new Set(view)].join('|'), names: [...names] };
  });
