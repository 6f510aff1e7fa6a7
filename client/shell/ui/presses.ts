/** How long a control has to be in sight before a user can have seen it, in milliseconds. */
const SEEN_MS = 350;
/** The same once a form is done: what came of it has to be read first. */
export const READ_MS = 1000;
/** How far from one another the presses of a double one are, in pixels. */
const NEAR = 24;

interface Press {
  /** What may be pressed again at once, as the button that adds one more. None once it has submitted a form. */
  control: Element | undefined;
  x: number;
  y: number;
  /** Whether a form was submitted, and nothing was pressed elsewhere since. */
  isSubmit: boolean;
  /** How long the next control there has to be in sight. */
  delay: number;
}

/** None once the user has typed or gone elsewhere since. */
let last: Press | undefined;
/** When the last press was, or the focus has moved since. It moves whenever a dialog opens or closes. */
let changedAt = 0;
let isPointerRefused = false;
let heldKey = '';

/** Refuses a press on a control that has only just appeared where the last one was. Keys press outside of the window. */
function accept({ target, timeStamp }: UIEvent, x = -NEAR, y = -NEAR): boolean {
  const control = (target as Element).closest('button, a, label') ?? (target as Element);
  const before = last && Math.hypot(x - last.x, y - last.y) < NEAR ? last : undefined;
  if (before && control !== before.control && timeStamp - changedAt < before.delay) return false;
  last = { isSubmit: false, delay: SEEN_MS, ...before, control, x, y };
  changedAt = timeStamp;
  return true;
}

function guardPointer(event: PointerEvent) {
  isPointerRefused = !accept(event, event.clientX, event.clientY);
}

function guardKey(event: KeyboardEvent) {
  const { key } = event;
  if (key !== 'Enter' && key !== ' ') return forget();
  // Not every browser says that a key repeats itself.
  const isHeld = key === heldKey;
  heldKey = key;
  if (isHeld || !accept(event)) stop(event);
}

function stop(event: Event) {
  event.preventDefault();
  event.stopPropagation();
}

function forget() {
  last = undefined;
  heldKey = '';
}

/**
 * Once a submitted form is done, moves the focus from its field, or from the button that opens it, to what surrounds that.
 * Enter does nothing there, and Tab goes on from there.
 */
export function leaveSubmitted() {
  if (!last?.isSubmit) return;
  last.delay = READ_MS;
  const place = document.activeElement?.closest('button, a, input, select, textarea')?.parentElement;
  if (!place) return;
  place.tabIndex = -1;
  // It would look like that of the control.
  place.style.outline = 'none';
  place.focus({ preventScroll: true });
}

/** Keeps a double press, a key that is held down and a late tap from what the user has not seen yet. */
export function guardPresses() {
  // Unlike a click, it also tells of disabled buttons.
  window.addEventListener('pointerdown', guardPointer, true);
  // Keys and scripts click without a pointer.
  window.addEventListener('click', event => event.detail > 0 && isPointerRefused && stop(event), true);
  window.addEventListener('submit', () => (last &&= { ...last, control: undefined, isSubmit: true }), true);
  window.addEventListener('focusin', ({ timeStamp }) => (changedAt = timeStamp), true);
  window.addEventListener('keydown', guardKey, true);
  window.addEventListener('keyup', () => (heldKey = ''), true);
  // A dialog of the browser, as to print, takes the end of a press.
  window.addEventListener('blur', forget);
  // Not every user types with keys. Boxes are pressed.
  const isBox = (target: EventTarget | null) => (target as Element).matches('[type=checkbox], [type=radio]');
  window.addEventListener('input', ({ target }) => isBox(target) || forget(), true);
}
