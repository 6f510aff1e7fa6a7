import type { Page } from 'playwright-core';

/**
 * Presses keys that tell by themselves when they were pressed, so many milliseconds after one another. How long the page
 * takes in between makes no difference. A key that is held down repeats itself, and is never let go.
 */
export async function quickKeys(page: Page, pause: number, { isHeld = false } = {}) {
  const session = await page.context().newCDPSession(page);
  let time = await page.evaluate(() => performance.timeOrigin + performance.now());
  return async (key: string, after = pause) => {
    const [text, windowsVirtualKeyCode] = key === 'Enter' ? ['\r', 13] : [key, key.charCodeAt(0)];
    time += after;
    const press = { key, text, windowsVirtualKeyCode, timestamp: time / 1000 };
    await session.send('Input.dispatchKeyEvent', { type: 'keyDown', ...press });
    if (!isHeld) await session.send('Input.dispatchKeyEvent', { type: 'keyUp', ...press });
  };
}
