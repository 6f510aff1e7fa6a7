import { currentCompanyKey } from '../shell/session/session.ts';
import { readOfWindow, readStored, store, storeForWindow } from '../shell/storage.ts';

const keyOfTill = () => `till:${currentCompanyKey()}`;

/** Terminal at which this window sells: the last one whose sale screen was opened for more than a single account. */
export const readTill = () => readOfWindow(keyOfTill());

export const rememberTill = (terminalId: string) => storeForWindow(keyOfTill(), terminalId);

/** Called when an order is charged. A register may also be opened or closed for a colleague, at another till. */
export const rememberTillOfDevice = (terminalId: string) => store(keyOfTill(), terminalId);

/**
 * Terminal at which the user works: that of this window, or else the one at which the device last sold, because the sale
 * screen often has a window of its own. Null on a device that sells nowhere.
 */
export const readNearestTill = () => readTill() ?? readStored(keyOfTill());

/** True if the user works at another terminal than this one; false if that is unknown. */
export function isAtOtherTill(terminalId: number | undefined) {
  const nearest = readNearestTill();
  return nearest !== null && nearest !== String(terminalId);
}
