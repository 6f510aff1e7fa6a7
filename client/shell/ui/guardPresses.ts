import { forgetKeys, guardCodeKey, releaseKey } from './guardCodes.ts';
import { stopEvent } from './stopEvent.ts';

/** Time that a control has to be visible before a user can have noticed it. */
const SEEN_MS = 350;
/** The same after a form was submitted: the user has to read the result first. */
export const READ_MS = 1000;
/** Maximum distance between the presses of a double click, in pixels. */
const MAX_DISTANCE = 24;

interface Press {
  /** The pressed control, which may be pressed again at once. Undefined after it has submitted a form. */
  control: Element | undefined;
  x: number;
  y: number;
  /** True after a form was submitted, until something else is pressed. */
  isSubmit: boolean;
  /** Time that the next control at this position has to be visible. */
  delay: number;
}

/** The last press, with which the next one is compared. Undefined after the user has typed or left the window. */
let lastPress: Press | undefined;
/** Time of the last press or change of the focus, which moves whenever a dialog opens or closes. */
let changedAt = 0;
let isPointerRefused = false;
let heldKey = '';

/** Refuses a press on a control that has just appeared where the last press was. Keys press outside of the window. */
function acceptPress({ target, timeStamp }: UIEvent, x = -MAX_DISTANCE, y = -MAX_DISTANCE): boolean {
  // The fields and checkboxes of a form count as one control: a user who fills in a form sees what each press does.
  const control = (target as Element).closest('button, a, form') ?? (target as Element);
  const isNear = lastPress && Math.hypot(x - lastPress.x, y - lastPress.y) < MAX_DISTANCE;
  const nearPress = isNear ? lastPress : undefined;
  if (nearPress && control !== nearPress.control && timeStamp - changedAt < nearPress.delay) return false;
  lastPress = { isSubmit: false, delay: SEEN_MS, ...nearPress, control, x, y };
  changedAt = timeStamp;
  return true;
}

function guardPointer(event: PointerEvent) {
  forgetKeys();
  isPointerRefused = !acceptPress(event, event.clientX, event.clientY);
}

function guardKey(event: KeyboardEvent) {
  const { key } = event;
  const isOfCode = guardCodeKey(event);
  if (key !== 'Enter' && key !== ' ') return forgetPress();
  // Not every browser sets `event.repeat`.
  const isHeld = key === heldKey;
  heldKey = key;
  if (!isOfCode && (isHeld || !acceptPress(event))) stopEvent(event);
}

function forgetPress() {
  lastPress = undefined;
  heldKey = '';
}

const markSubmit = () => (lastPress &&= { ...lastPress, control: undefined, isSubmit: true });

/**
 * After a submitted form was closed, moves the focus from its field, or from the button that opened it, to the parent
 * element. A second Enter then does nothing, and Tab continues from there.
 */
export function moveFocusAfterSubmit() {
  if (!lastPress?.isSubmit) return;
  lastPress.delay = READ_MS;
  const place = document.activeElement?.closest('button, a, input, select, textarea')?.parentElement;
  if (!place) return;
  place.tabIndex = -1;
  place.style.outline = 'none'; // A focus ring here would look like that of the control.
  place.focus({ preventScroll: true });
}

/** Press guard: ignores double clicks, held keys and late taps on controls that have only just appeared. */
export function guardPresses() {
  // Unlike `click`, `pointerdown` is also triggered by disabled buttons.
  window.addEventListener('pointerdown', guardPointer, true);
  // Only clicks by a pointer: keys and scripts trigger clicks with a `detail` of 0.
  window.addEventListener('click', event => event.detail > 0 && isPointerRefused && stopEvent(event), true);
  window.addEventListener('submit', markSubmit, true);
  window.addEventListener('focusin', ({ timeStamp }) => (changedAt = timeStamp), true);
  window.addEventListener('keydown', guardKey, true);
  window.addEventListener('keyup', () => (heldKey = ''), true);
  window.addEventListener('keyup', releaseKey, true);
  // Dialogs of the browser, such as printing, swallow the end of a press.
  window.addEventListener('blur', forgetPress);
  // Also covers input without keys, such as dictation. Checkboxes and radio buttons are pressed, not typed in.
  const isBox = (target: EventTarget | null) => (target as Element).matches('[type=checkbox], [type=radio]');
  window.addEventListener('input', ({ target }) => isBox(target) || forgetPress(), true);
}
