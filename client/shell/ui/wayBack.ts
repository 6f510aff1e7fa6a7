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

/**
 * The place of the dialog in front. Without a dialog, the place that the last Back or Forward has led to: the router may
 * have gone on from there, but never back.
 */
let standing = 0;

export function useOwnPlace() {
  useEffect(() => {
    const { isOfDialog, idx = 0, ...place } = readPlace();
    standing = isOfDialog ? idx : idx + 1;
    if (isOfDialog) return;
    window.history.replaceState({ ...place, idx, isBelowDialog: true }, '');
    window.history.pushState({ ...place, idx: standing, isOfDialog: true }, '');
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
    if (place.idx === standing) return pressEscape();
    event.stopImmediatePropagation();
    window.history.go(standing - place.idx);
    return;
  }
  const isBack = place.idx < standing;
  standing = place.idx;
  if (isBelowDialog && isBack) {
    // Nobody sees a difference between the two places. Where nothing lies behind, the screen stays on this one.
    event.stopImmediatePropagation();
    window.history.replaceState(place, '');
    window.history.back();
  }
}

/** Has to begin before the router, which would show another screen. */
export function guardWayBack() {
  standing = readPlace().idx ?? 0;
  window.addEventListener('popstate', arrive, { capture: true });
}
