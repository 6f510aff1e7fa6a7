import { noteOfSale } from '../../../server/utils/settlementNotes.ts';
import { keep, newSent } from '../../shell/sending/sent.ts';
import { readStored, store, storedKeys } from '../../shell/storage.ts';
import { writeAmount } from '../../shell/values/amounts.ts';
import type { CartLine } from '../bill/cart.ts';
import { besideSale } from '../bill/changes.ts';
import { emptyAccount, type PosTab, type SavedSale } from '../bill/posTab.ts';
import { keyOfAccounts, type PosTabsState } from './accountsStorage.ts';

/** How earlier versions kept a request whose answer was missing. */
interface EarlierRequest {
  path: string;
  method: 'POST' | 'PUT';
  body: { request_id?: string };
}

type EarlierTab = PosTab & {
  changeDue?: number;
  attempt?: { requests: readonly EarlierRequest[]; changeDue?: number };
};

interface EarlierPayment {
  left: readonly { invoice: string; amount: number; request: EarlierRequest }[];
}

/**
 * Takes over once what earlier versions have left on the device: open accounts, and what they had sent without an answer.
 * A window of such a version may still be open, so nobody reads or writes its accounts after that.
 */
export function takeOverEarlier() {
  for (const key of storedKeys('pos-tabs:')) {
    const [, terminalId = '', isWaiting] = key.split(':');
    takeOver(key, ({ tabs = [], isGuest, ...state }: PosTabsState & { isGuest?: boolean }) => {
      const place = keyOfAccounts(terminalId, isWaiting ? isGuest === true : isGuest);
      if (readStored(place) !== null) return true;
      const accounts = tabs.filter(tab => tab?.id);
      for (const tab of accounts) keepAttempt(tab, terminalId);
      return store(place, JSON.stringify({ ...state, tabs: accounts.map(fromEarlier) }));
    });
  }
  for (const key of storedKeys('credit-payment:')) {
    takeOver(key, ({ left }: EarlierPayment) =>
      left.every(({ invoice, amount, request }) =>
        keepRequest(request, { title: `${noteOfSale(invoice)}: ${writeAmount(amount)}` }),
      ),
    );
  }
}

/** Forgets what was taken over, or cannot be read. */
function takeOver<Kept>(key: string, take: (kept: Kept) => boolean) {
  try {
    if (!take(JSON.parse(readStored(key) ?? '{}'))) return;
  } catch (error) {
    console.error(`What ${key} holds cannot be read:`, error);
  }
  store(key, null);
}

/** The first request charged the account. A second one paid its credit. */
function keepAttempt({ id, name, attempt, changeDue = 0 }: EarlierTab, terminalId: string) {
  const [charge, payment] = attempt?.requests ?? [];
  const account = { id, terminalId, changeDue: attempt?.changeDue ?? changeDue };
  if (charge) keepRequest(charge, { title: name, account });
  if (payment) keepRequest(payment, { title: name });
}

function keepRequest({ body, ...request }: EarlierRequest, about: Parameters<typeof newSent>[0] | object) {
  const { request_id: id } = body;
  const sent = newSent({ title: '', ...request, ...about });
  // Without an id the same request could be carried out again, and nothing tells of the first one.
  return !id || keep({ ...sent, id, body, isLost: true });
}

/** They kept the lines of a saved sale among those of its account, and the change beside it. */
function fromEarlier({ changeDue: _, attempt: _attempt, ...tab }: EarlierTab): PosTab {
  const { restoreMovement: sale } = tab;
  return {
    ...emptyAccount(),
    ...tab,
    cartItems: withKeys(tab.cartItems ?? []).map(besideSale),
    // What was given on the sale itself goes with it.
    ...(sale && {
      orderLevelDiscount: 0,
      orderLevelTax: 0,
      restoreMovement: { ...(UNREAD as Partial<SavedSale>), ...sale },
    }),
  };
}

/** What such an account knows of its sale, until the server tells it. */
const UNREAD = { total_amount: 0, discount: 0, tax: 0, saleItems: [], payments: [], readAt: 0 };

/** Their lines may have no key, and persons who share one know it by its product. */
function withKeys(lines: readonly CartLine[]): CartLine[] {
  const keys = lines.map(
    ({ key, product_id, presentation }) => key ?? `${product_id}:${presentation?.presentation_id ?? 'base'}`,
  );
  return lines.map((line, index) => {
    const key = keys[index] as string;
    return { ...line, key: keys.indexOf(key) === index ? key : `${key}:${index}` };
  });
}
