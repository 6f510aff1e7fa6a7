import { noteOfSale } from '../../../shared/settlementNotes.ts';
import { storeLasting } from '../../shell/disk.ts';
import { keep, newSent, type Sent } from '../../shell/sending/sent.ts';
import { currentSession } from '../../shell/session/session.ts';
import { apiConfig, hasJoinedAnotherServer } from '../../shell/start/device.ts';
import { readStored, store, storedKeys } from '../../shell/storage.ts';
import { writeAmount } from '../../shell/values/amounts.ts';
import type { CartLine } from '../bill/cart.ts';
import { besideSale } from '../bill/goods.ts';
import { emptyAccount, hasData, type PosTab, type SavedSale } from '../bill/posTab.ts';
import { type PosTabsState, readAccounts } from './accountsStorage.ts';
import { type NumberedRequest, numberedPlace, takeOverNumbered } from './numberedAccounts.ts';

/** How earlier versions kept a request whose answer was missing. */
type EarlierRequest = Pick<Sent, 'path' | 'method'> & {
  body: { request_id?: string; company_id?: number | null };
};

type EarlierTab = PosTab & {
  changeDue?: number;
  attempt?: { requests: readonly EarlierRequest[]; changeDue?: number };
};

type EarlierAccounts = PosTabsState & { isGuest?: boolean };

interface EarlierPayment {
  begunAt: number;
  left: readonly { invoice: string; amount: number; request: EarlierRequest }[];
}

/**
 * Takes over what earlier versions have left on the device: open accounts, and what they had sent without an answer. A
 * window of such a version may still be open, and leaves there what it opens after that.
 */
export async function takeOverEarlier() {
  for (const key of storedKeys('pos-tabs:')) {
    const [, terminalId = ''] = key.split(':');
    // The first ones did not note yet on which server's terminals they were opened.
    takeOver(key, ({ tabs = [], activeTabId, isGuest = hasJoinedAnotherServer() }: EarlierAccounts) => {
      const place = numberedPlace(isGuest, terminalId);
      const { tabs: known } = readAccounts(readStored(place));
      // One that is damaged takes no others with it.
      const accounts = tabs.filter(tab => tab?.id && !known.some(({ id }) => id === tab.id));
      // Every window has an empty account to sell on.
      const taken = accounts.map(fromEarlier).filter(tab => known.length === 0 || hasData(tab));
      return (
        accounts.every(tab => keepAttempt(tab, terminalId, isGuest)) &&
        storeLasting(place, JSON.stringify({ activeTabId, tabs: [...known, ...taken] }))
      );
    });
  }
  for (const key of storedKeys('credit-payment:')) {
    const isHere = key.startsWith(`credit-payment:${apiConfig.apiBaseUrl}:`);
    const isGuest = isHere === hasJoinedAnotherServer();
    const company_id = Number(key.split(':').at(-2)) || null;
    takeOver(key, ({ left, begunAt: sentAt }: EarlierPayment) =>
      left.every(({ invoice, amount, request }) => {
        const title = `${noteOfSale(invoice)}: ${writeAmount(amount)}`;
        return keepRequest(request, { title, company_id, isGuest, sentAt });
      }),
    );
  }
  await takeOverNumbered();
}

/** Forgets what was taken over, or cannot be read. */
function takeOver<Kept>(key: string, take: (kept: Kept) => boolean) {
  try {
    if (!take(JSON.parse(readStored(key) ?? '{}'))) return;
  } catch (error) {
    console.error(`What ${key} holds cannot be read:`, error);
  }
  // A window that still shows them would charge them, too. It hears that there are none, but not that the key is gone.
  store(key, '{}');
  storeLasting(key, null);
}

/** The first request charged the account. A second one paid its credit. */
function keepAttempt({ id, name, attempt, changeDue = 0 }: EarlierTab, terminalId: string, isGuest: boolean) {
  const { requests = [] } = attempt ?? {};
  const account = { id, terminalId, changeDue: attempt?.changeDue ?? changeDue };
  return requests.every((request, index) =>
    keepRequest(request, { title: name, isGuest, ...(index === 0 && { account }) }),
  );
}

/** Earlier versions of the server knew a request for so long. By then the books tell what was stored. */
const MEMORY = 30 * 86_400_000;
const isRemembered = ({ sentAt }: Sent) => Date.now() - sentAt < MEMORY;

/** It belongs to the server and the company that it was sent to, whoever has signed in since. */
function keepRequest(
  { body, ...request }: EarlierRequest,
  about: Partial<NumberedRequest> & Pick<Sent, 'title'>,
) {
  const { request_id: id, company_id = currentSession()?.user.company_id } = body;
  const sent = { ...newSent({ ...request, ...about }), company: '', company_id, ...about };
  // Without an id the same request could be carried out again, and nothing tells of the first one.
  return !id || !isRemembered(sent) || keep({ ...sent, id, body, fate: { state: 'unknown' } });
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
