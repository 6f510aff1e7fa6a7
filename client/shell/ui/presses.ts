/** How soon the second press of a double one follows, in milliseconds, and how many pixels away. */
export const DOUBLE_PRESS = 400;
const NEAR = 24;
/** Within this time a key that is held down repeats itself. */
const REPEATS = 1000;

interface Press {
  control: Element | null;
  time: number;
  /** Which one it is of several quick ones. */
  count: number;
  x: number;
  y: number;
  /** Whether somebody may mean it several times, as with the button that adds one more. */
  mayRepeat: boolean;
  /** The key that has pressed it and was not let go yet. */
  held?: string;
}

/** None once something else was done since. */
let last: Press | undefined;

function isRestOfLast({ control, time, count, x, y, mayRepeat }: Press): boolean {
  if (!last || Math.hypot(x - last.x, y - last.y) > NEAR) return false;
  const pause = time - last.time;
  // Not every browser says that a key repeats itself.
  if (last.held) return pause < REPEATS;
  if (mayRepeat && control === last.control) return false;
  // The system counts as well: it may know that its user is slower.
  return count > 1 || pause < DOUBLE_PRESS;
}

function guard(event: UIEvent, press: Press) {
  const isRest = isRestOfLast(press);
  if (isRest) stop(event);
  // What follows at once belongs to it, too: nobody reads in between.
  last = isRest && last ? { ...press, control: last.control } : press;
}

function stop(event: Event) {
  event.preventDefault();
  event.stopPropagation();
}

const SENDS = '[type=submit]';

function guardFinger(event: MouseEvent) {
  const { timeStamp: time, clientX: x, clientY: y, detail: count, target } = event;
  // Keys press without a place, and a label presses its field at the same moment.
  if (count === 0 || (time === last?.time && count === last.count)) return;
  // Whoever ticks one box after the other sees what she does.
  const control = (target as Element).closest('button');
  guard(event, { control, time, count, x, y, mayRepeat: !control?.matches(SENDS) });
}

const BOXES = '[type=checkbox], [type=radio]';

/** Whether a key presses something, and does not write. */
function isPress(key: string, control: Element): boolean {
  if (key === 'Enter') return !control.matches('textarea');
  return key === ' ' && !control.matches(`textarea, input:not(${BOXES})`);
}

function guardKey(event: KeyboardEvent) {
  const { key, timeStamp: time } = event;
  const control = event.target as Element;
  if (!isPress(key, control)) return forget();
  // In a field, Enter sends the form.
  const mayRepeat = control.matches(key === 'Enter' ? 'button' : '*') && !control.matches(SENDS);
  guard(event, { control, time, count: 0, x: 0, y: 0, mayRepeat, held: key });
}

function letGo({ key, timeStamp: time }: KeyboardEvent) {
  if (last?.held === key) last = { ...last, time, held: '' };
}

/** Whoever writes or turns elsewhere in between knows what the next press is for. */
function forget() {
  last = undefined;
}

/**
 * Keeps the rest of a double press, and of a key that is held down, from everything but the button that had its
 * beginning, and from sending a form again. It would press, unread, what a dialog has covered or what opens next.
 */
export function guardPresses() {
  const options = { capture: true };
  window.addEventListener('click', guardFinger, options);
  window.addEventListener('keydown', guardKey, options);
  window.addEventListener('keyup', letGo, options);
  // Not everybody writes with keys. Boxes are pressed.
  window.addEventListener('input', ({ target }) => (target as Element).matches(BOXES) || forget(), options);
}
