import type { Locator, Page } from 'playwright-core';

/** Events that tell by themselves when they happened. How long the page takes in between makes no difference. */
async function openClock(page: Page, pause: number) {
  const session = await page.context().newCDPSession(page);
  let time = await page.evaluate(() => performance.timeOrigin + performance.now());
  const tick = (after = pause) => {
    time += after;
    return time / 1000;
  };
  return { session, tick };
}

/** Presses keys so many milliseconds after one another. A key that is held down repeats itself, and is never let go. */
export async function quickKeys(page: Page, pause: number, { isHeld = false } = {}) {
  const { session, tick } = await openClock(page, pause);
  return async (key: string, after = pause) => {
    const [text, windowsVirtualKeyCode] = key === 'Enter' ? ['\r', 13] : [key, key.charCodeAt(0)];
    const press = { key, text, windowsVirtualKeyCode, timestamp: tick(after) };
    await session.send('Input.dispatchKeyEvent', { type: 'keyDown', ...press });
    if (!isHeld) await session.send('Input.dispatchKeyEvent', { type: 'keyUp', ...press });
  };
}

/** Presses the place where a control is now so many milliseconds after one another, whatever appears there. */
export async function quickPresses(page: Page, control: Locator, pause: number) {
  const { x = 0, y = 0, width = 0, height = 0 } = (await control.boundingBox()) ?? {};
  const { session, tick } = await openClock(page, pause);
  return async () => {
    const place = { x: x + width / 2, y: y + height / 2, button: 'left', clickCount: 1 } as const;
    const press = { ...place, timestamp: tick() };
    await session.send('Input.dispatchMouseEvent', { type: 'mousePressed', ...press });
    await session.send('Input.dispatchMouseEvent', { type: 'mouseReleased', ...press });
  };
}
