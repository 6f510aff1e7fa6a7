import { noteOfSale } from '../../../shared/settlementNotes.ts';
import { storeDurably } from '../../shell/durableStorage.ts';
import {
  createEntry,
  type OutboxEntry,
  outboxEntries,
  storeEntry,
} from '../../shell/outbox/outboxEntries.ts';
import { currentCompanyKey, currentSession } from '../../shell/session/session.ts';
import { apiConfig, hasJoinedAnotherServer } from '../../shell/start/device.ts';
import { parseStored, readStored, storedKeys } from '../../shell/storage.ts';
import { writeAmount } from '../../shell/values/amounts.ts';
import { type CartLine, ratesOf } from '../bill/cart.ts';
import { addedPartOf } from '../bill/lineChanges.ts';
import { createPosTab, emptyAccount, hasData, type PosTab, type SavedSale } from '../bill/posTab.ts';
import { type AccountsStore, accountsStoreOf } from './accounts.ts';
import { isIntactAccount } from './accountsStorage.ts';
import { withLock } from './withLock.ts';

// Migration of the requests and accounts that earlier versions left on the device. Those versions identified companies,
// terminals and products by their id alone, and every server assigns the same ids, from 1 on.

/** Outbox entry of the last such version. */
type EarlierRequest = OutboxEntry & { company_id?: number | null | undefined; isGuest?: boolean | undefined };

/** Request without a response, as stored by the versions before that one. */
type LostRequest = Pick<OutboxEntry, 'path' | 'method'> & { body: { request_id?: string } };

/** Part of a payment on account that pays one sale. */
interface LostPart {
  invoice: string;
  amount: number;
  request: LostRequest;
}

/** Discount and tax of a saved line were amounts, unless a rate was typed. */
type EarlierLine = CartLine & { discount?: number; tax?: number };

type EarlierTab = Omit<PosTab, 'cartItems'> & {
  cartItems?: readonly EarlierLine[];
  /** True for an account that was paid. */
  closed?: boolean;
  changeDue?: number;
  /** One request charged the account, a second one paid its credit. The oldest versions stored a single one. */
  attempt?: { requests?: readonly LostRequest[]; request_id?: string; body?: object; changeDue?: number };
};

/** Time for which the servers of those versions remembered a request. An older one would be carried out again. */
const REQUEST_MEMORY_MS = 30 * 86_400_000;

/** Runs after each sign-in: assigns to the company the requests that it had sent. `migrateAccounts` assigns charges. */
export function migrateRequests() {
  const { company_id, company } = currentSession()?.user ?? {};
  // A shop set up again under the same address has the id of the previous one, which sent all older requests.
  const madeAt = Date.parse(`${company?.created_at}`.replace(' ', 'T'));
  claimRequests(sent => !sent.account && sent.company_id === company_id && !(sent.sentAt < madeAt));
  for (const key of storedKeys(`credit-payment:${apiConfig.apiBaseUrl}:${company_id}:`)) {
    const { begunAt: sentAt, left } = parseStored(readStored(key)) ?? {};
    if (sentAt < madeAt) continue;
    const areKept = readEach(left, ({ invoice, amount, request }: LostPart) => {
      const title = `${noteOfSale(invoice)}: ${writeAmount(amount)}`;
      return Date.now() - sentAt > REQUEST_MEMORY_MS || keepLostRequest(request, { title, sentAt });
    });
    if (areKept.every(Boolean)) storeDurably(key, null);
  }
}

/**
 * Assigns requests to the present company. Removes `company_id`, by which an open window of the earlier version finds
 * them: it would settle them, and the account that they charge would seem unpaid here.
 */
function claimRequests(isTheirs: (sent: EarlierRequest) => boolean) {
  for (const sent of outboxEntries() as readonly EarlierRequest[]) {
    const claimed = { ...sent, company: currentCompanyKey(), company_id: undefined, isGuest: undefined };
    if (!sent.company && sent.isGuest === hasJoinedAnotherServer() && isTheirs(sent)) storeEntry(claimed);
  }
}

/** Puts a request in the outbox, which asks the server for its result. Skips one without an id: it has no result. */
function keepLostRequest(
  { body, ...request }: LostRequest,
  about: Pick<OutboxEntry, 'title'> & Partial<OutboxEntry>,
) {
  const { request_id: id } = body;
  const sent: OutboxEntry = { ...createEntry({ ...request, body, title: about.title }, id), ...about };
  return !id || storeEntry({ ...sent, fate: { state: 'unknown' } });
}

/**
 * Migrates the accounts of a terminal, once the server has confirmed that the terminal is the company's. They may still
 * be those of an earlier shop under the same address: the sale screen compares their products with the catalog
 * (`isMigrated`), so that the cashier notices it and closes them.
 */
export async function migrateAccounts(terminalId: string) {
  const accounts = accountsStoreOf(terminalId);
  const last = `accounts:${hasJoinedAnotherServer() ? 'guest' : 'own'}:${terminalId}`;
  // A window that was opened before the update changes its accounts under the same lock.
  for (const key of [last, `pos-tabs:${terminalId}`, `pos-tabs:${terminalId}:waiting`])
    if (readStored(key)) await withLock(key, () => moveAccounts(key, terminalId, accounts));
}

async function moveAccounts(key: string, terminalId: string, { change }: AccountsStore) {
  const { tabs, activeTabId, isGuest } = parseStored(readStored(key)) ?? {};
  // Accounts of another server are migrated when the device uses that server again.
  if (isGuest === !hasJoinedAnotherServer()) return;
  // The requests come first: an account whose charge has no response yet must not be charged again.
  claimRequests(({ account }) => account?.terminalId === terminalId);
  if (!readEach(tabs, (tab: EarlierTab) => migrateAttempt(tab, terminalId)).every(Boolean)) return;
  const open = readEach(tabs, (tab: EarlierTab) => (tab.closed ? [] : [toAccount(tab)])).flat();
  const accounts = open.filter(tab => isIntactAccount(tab) && hasData(tab));
  if (accounts.length === 0) return storeDurably(key, null);
  const isKept = await change(state => {
    const news = accounts.filter(({ id }) => !state.tabs.some(tab => tab.id === id));
    const isUnused = state.tabs.length < 2 && !state.tabs.some(hasData);
    return isUnused ? { tabs: news, activeTabId } : { ...state, tabs: [...state.tabs, ...news] };
  });
  // An open window of an earlier version switches to this empty account. Otherwise it would keep showing the old ones.
  if (isKept) storeDurably(key, JSON.stringify({ tabs: [createPosTab()] }));
}

function migrateAttempt({ id, name: title, attempt, changeDue = 0 }: EarlierTab, terminalId: string) {
  const account = { id, terminalId, changeDue: attempt?.changeDue ?? changeDue };
  const { request_id, body } = attempt ?? {};
  const requests = attempt?.requests ?? [
    { path: '/pos-cash/sales', method: 'POST', body: { ...body, request_id } },
  ];
  return requests.every((request, index) =>
    keepLostRequest(request, { title, ...(index === 0 && { account }) }),
  );
}

function toAccount({ attempt, changeDue, cartItems = [], ...tab }: EarlierTab): PosTab {
  const { restoreMovement: sale } = tab;
  return {
    ...emptyAccount(),
    ...tab,
    cartItems: cartItems.map(toLine),
    // The oldest versions stored these as text.
    orderLevelDiscount: Number(tab.orderLevelDiscount ?? 0),
    orderLevelTax: Number(tab.orderLevelTax ?? 0),
    // The saved sale has its own discount and tax.
    ...(sale && {
      orderLevelDiscount: 0,
      orderLevelTax: 0,
      restoreMovement: { ...(UNREAD as Partial<SavedSale>), ...sale },
    }),
  };
}

/** Initial values of a saved sale until it is read from the server. */
const UNREAD = { total_amount: 0, discount: 0, tax: 0, saleItems: [], payments: [], readAt: 0 };

function toLine(earlier: EarlierLine, index: number, lines: readonly EarlierLine[]): CartLine {
  const { discount = 0, tax = 0, ...line } = earlier;
  const rates = ratesOf({ ...line, unit_price: line.unit_price ?? 0, discount, tax });
  const key = keyOf(line);
  return addedPartOf({
    ...line,
    key: lines.findIndex(each => keyOf(each) === key) === index ? key : `${key}:${index}`,
    discount_rate: line.discount_rate || rates.discount_rate || undefined,
    tax_rate: line.tax_rate || rates.tax_rate || undefined,
    isMigrated: true,
  });
}

/** The oldest lines have no key. The guests who share one refer to it by its product. */
const keyOf = ({ key, product_id, presentation }: CartLine) =>
  key ?? `${product_id}:${presentation?.presentation_id ?? 'base'}`;

/** Reads stored records one by one. Damaged ones are skipped. */
function readEach<Stored, Result>(records: unknown, read: (record: Stored) => Result): Result[] {
  if (!Array.isArray(records)) return [];
  return records.flatMap(record => {
    try {
      return [read(record)];
    } catch (error) {
      console.error('A record of an earlier version cannot be read:', error);
      return [];
    }
  });
}
