import { useEffect } from 'react';

/**
 * Dialogs in the browser history: a dialog has its own entry above that of its screen, so that Back closes the dialog
 * and does not leave the screen. The entry stays for the next dialog when this one is closed: removing it could undo a
 * navigation that starts at the same moment.
 */
interface HistoryState {
  /** Index that the router gives to its entries. */
  idx?: number;
  isBelowDialog?: true;
  isOfDialog?: true;
  isVisited?: true;
}

/** The dialog that covers all others, since each one is added after those below it. */
export const findFrontDialog = () => [...document.querySelectorAll<HTMLElement>('.dialog')].at(-1);

export const isDialogOpen = () => findFrontDialog() !== undefined;

const readHistoryState = (): HistoryState => window.history.state ?? {};

/**
 * Index of the dialog's entry. Without a dialog, the entry that the last Back or Forward has led to: the router may
 * have gone forward from there, but never back.
 */
let currentIndex = 0;

/** True if Back or Forward has led to another screen since the last call of `isNewVisit`. */
let hasReturned = false;

/** Asks whether to leave the screen; undefined while nothing would be left behind there. */
let confirmLeaving: (() => boolean) | undefined;

export const mayLeaveScreen = () => confirmLeaving?.() ?? true;

/** Asks before the user leaves the screen by Back, as long as `ask` is given. */
export function useLeaveConfirmation(ask: (() => boolean) | undefined) {
  const isNeeded = ask !== undefined;
  useEffect(() => {
    confirmLeaving = ask;
    return () => {
      confirmLeaving = undefined;
    };
  });
  useEffect(() => {
    // The entry to return to if the user stays.
    if (isNeeded) currentIndex = readHistoryState().idx ?? 0;
  }, [isNeeded]);
}

export function useDialogHistoryEntry() {
  useEffect(() => {
    const { isOfDialog, idx = 0, ...state } = readHistoryState();
    currentIndex = isOfDialog ? idx : idx + 1;
    if (isOfDialog) return;
    window.history.replaceState({ ...state, idx, isBelowDialog: true }, '');
    window.history.pushState({ ...state, idx: currentIndex, isOfDialog: true }, '');
  }, []);
}

/**
 * True if the user comes from another screen, also with Back or Forward; false if the page was reloaded, or is shown again
 * after its session had expired.
 */
export function isNewVisit(): boolean {
  const state = readHistoryState();
  const isNew = !state.isVisited || hasReturned;
  hasReturned = false;
  window.history.replaceState({ ...state, isVisited: true }, '');
  return isNew;
}

/** Number of entries back to the previous screen; 0 if the window showed another site before. */
export function stepsToLastScreen() {
  const { idx = 0, isOfDialog } = readHistoryState();
  const steps = isOfDialog ? 2 : 1;
  return idx < steps ? 0 : steps;
}

const pressEscape = () =>
  (document.activeElement ?? document.body).dispatchEvent(
    new KeyboardEvent('keydown', { key: 'Escape', bubbles: true, cancelable: true }),
  );

/** While a dialog is open, returns to its entry and acts like Escape. */
function handlePopState(event: PopStateEvent) {
  const { isBelowDialog, ...state } = readHistoryState();
  if (state.idx === undefined) return;
  if (isDialogOpen()) {
    if (state.idx === currentIndex) return pressEscape();
    event.stopImmediatePropagation();
    window.history.go(currentIndex - state.idx);
    return;
  }
  const steps = currentIndex - state.idx;
  const isSkipped = isBelowDialog && steps > 0;
  if (!isSkipped && steps !== 0 && !mayLeaveScreen()) {
    event.stopImmediatePropagation();
    window.history.go(steps);
    return;
  }
  currentIndex = state.idx;
  if (isSkipped) {
    // The entries of the dialog and of its screen look the same, so one step back skips both. The first screen of the window stays.
    event.stopImmediatePropagation();
    window.history.replaceState(state, '');
    window.history.back();
    return;
  }
  hasReturned = true;
}

/** Has to be called before the router is created, because it must handle the event first. */
export function guardBackNavigation() {
  currentIndex = readHistoryState().idx ?? 0;
  window.addEventListener('popstate', handlePopState, { capture: true });
}
