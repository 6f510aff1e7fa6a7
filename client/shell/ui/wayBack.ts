import { useEffect } from 'react';

/**
 * A dialog stands on a place of its own in the history of the window, above that of its screen. "Back" then leads from
 * the one to the other and leaves no screen. The place stays when the dialog goes, for the next one: taking it away
 * could take back a step to another screen that was made at the same moment.
 */
interface Place {
  /** The router counts its screens so. */
  idx?: number;
  isBelowDialog?: true;
  isOfDialog?: true;
}

const readPlace = (): Place => window.history.state ?? {};

/** Where the dialog in front stands. */
let placeInFront = 0;

export function useOwnPlace() {
  useEffect(() => {
    const { isOfDialog, idx = 0, ...place } = readPlace();
    placeInFront = isOfDialog ? idx : idx + 1;
    if (isOfDialog) return;
    window.history.replaceState({ ...place, idx, isBelowDialog: true }, '');
    window.history.pushState({ ...place, idx: placeInFront, isOfDialog: true }, '');
  }, []);
}

/** How far the screen before lies behind; 0 where the window showed something else before the system. */
export function stepsToLastScreen() {
  const { idx = 0, isOfDialog } = readPlace();
  const steps = isOfDialog ? 2 : 1;
  return idx < steps ? 0 : steps;
}

const pressEscape = () =>
  (document.activeElement ?? document.body).dispatchEvent(
    new KeyboardEvent('keydown', { key: 'Escape', bubbles: true, cancelable: true }),
  );

/** With a dialog in front, "Back" returns to it and does what Escape does. */
function arrive(event: PopStateEvent) {
  const { isBelowDialog, ...place } = readPlace();
  if (place.idx === undefined) return;
  if (document.querySelector('.dialog')) {
    if (place.idx === placeInFront) return pressEscape();
    event.stopImmediatePropagation();
    window.history.go(placeInFront - place.idx);
  } else if (isBelowDialog) {
    // Nobody sees a difference between the two places. Where nothing lies behind, the screen stays on this one.
    event.stopImmediatePropagation();
    window.history.replaceState(place, '');
    window.history.back();
  }
}

/** Has to begin before the router, which would show another screen. */
export const guardWayBack = () => window.addEventListener('popstate', arrive, { capture: true });
