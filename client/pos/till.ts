import { currentCompanyKey } from '../shell/session/session.ts';
import { readOfWindow, storeForWindow } from '../shell/storage.ts';

const keyOfTill = () => `till:${currentCompanyKey()}`;

/** Terminal at which this window sells: the last one whose sale screen was opened for more than a single account. */
export const readTill = () => readOfWindow(keyOfTill());
export const rememberTill = (terminalId: string) => storeForWindow(keyOfTill(), terminalId);
