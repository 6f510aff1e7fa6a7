import type { Locator, Page } from 'playwright-core';

/**
 * Source of explicit timestamps for input events. The page sees exactly `pause` milliseconds between two events,
 * however slow the machine is.
 */
async function openClock(page: Page, pause: number) {
  const session = await page.context().newCDPSession(page);
  let time = await page.evaluate(() => performance.timeOrigin + performance.now());
  const tick = (after = pause) => {
    time += after;
    return time / 1000;
  };
  return { session, tick };
}

/** Character and key code of the keys that have a name. */
const NAMED_KEYS: Record<string, [character: string, code: number]> = { Enter: ['\r', 13], Tab: ['', 9] };

/**
 * Returns a function that presses a key, with `pause` milliseconds between the presses. With `isHeld`, keys repeat and
 * are never released. With `isOverlapping`, each is released after the next one is pressed, as by a quick hand.
 */
export async function quickKeys(page: Page, pause: number, { isHeld = false, isOverlapping = false } = {}) {
  const { session, tick } = await openClock(page, pause);
  let last: object | undefined;
  return async (key: string, after = pause) => {
    const [text, windowsVirtualKeyCode] = NAMED_KEYS[key] ?? [key, key.charCodeAt(0)];
    const code = /^[a-z]$/i.test(key) ? `Key${key.toUpperCase()}` : key;
    const press = { key, code, text, windowsVirtualKeyCode, timestamp: tick(after) };
    await session.send('Input.dispatchKeyEvent', { type: 'keyDown', ...press });
    const released = isOverlapping ? last : press;
    if (released && !isHeld) await session.send('Input.dispatchKeyEvent', { ...released, type: 'keyUp' });
    last = press;
  };
}

/** Runs in the page. Events of the focus get the time of the press that has moved it, however slow the machine is. */
function focusAtOnce() {
  let pressedAt = 0;
  const setTime = ({ timeStamp }: Event) => {
    pressedAt = timeStamp;
  };
  window.addEventListener('pointerdown', setTime, true);
  Object.defineProperty(FocusEvent.prototype, 'timeStamp', { configurable: true, get: () => pressedAt });
}

/**
 * Returns a function that clicks at the present position of a control, with `pause` milliseconds between the clicks.
 * The position stays the same, even if another control appears there. `left` is its distance from the left edge, as a
 * part of the control's width.
 */
export async function quickPresses(page: Page, control: Locator, pause: number, left = 0.5) {
  const { x = 0, y = 0, width = 0, height = 0 } = (await control.boundingBox()) ?? {};
  await page.evaluate(focusAtOnce);
  const { session, tick } = await openClock(page, pause);
  return async () => {
    const place = { x: x + width * left, y: y + height / 2, button: 'left', clickCount: 1 } as const;
    const press = { ...place, timestamp: tick() };
    await session.send('Input.dispatchMouseEvent', { type: 'mousePressed', ...press });
    await session.send('Input.dispatchMouseEvent', { type: 'mouseReleased', ...press });
  };
}
