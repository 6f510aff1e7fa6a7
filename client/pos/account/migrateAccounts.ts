import { noteOfSale } from '../../../shared/settlementNotes.ts';
import { storeLasting } from '../../shell/disk.ts';
import { allSent, keep, newSent, type Sent } from '../../shell/sending/sent.ts';
import { currentCompany, currentSession } from '../../shell/session/session.ts';
import { apiConfig, hasJoinedAnotherServer } from '../../shell/start/device.ts';
import { parseStored, readStored, storedKeys } from '../../shell/storage.ts';
import { writeAmount } from '../../shell/values/amounts.ts';
import { type CartLine, ratesOf } from '../bill/cart.ts';
import { besideSale } from '../bill/goods.ts';
import { createPosTab, emptyAccount, hasData, type PosTab, type SavedSale } from '../bill/posTab.ts';
import { type Accounts, accountsAt } from './accounts.ts';
import { isWhole } from './accountsStorage.ts';
import { inTurn } from './inTurn.ts';

// Migration of the requests and accounts that earlier versions left on the device. Those versions knew a company, a
// terminal and a product by its number alone, and every server gives out the same numbers, from 1 on.

/** A request of the last such version. */
type EarlierSent = Sent & { company_id?: number | null | undefined; isGuest?: boolean | undefined };

/** A request without an answer, as the versions before that one kept it. */
type LostRequest = Pick<Sent, 'path' | 'method'> & { body: { request_id?: string } };

/** What one sale gets of a payment on account. */
interface LostPart {
  invoice: string;
  amount: number;
  request: LostRequest;
}

/** Discount and tax of a saved line were amounts, unless a rate was typed. */
type EarlierLine = CartLine & { discount?: number; tax?: number };

type EarlierTab = Omit<PosTab, 'cartItems'> & {
  cartItems?: readonly EarlierLine[];
  /** Set on an account that was paid. */
  closed?: boolean;
  changeDue?: number;
  /** The first request charged the account, and a second one paid its credit. At first there was one, kept by its id. */
  attempt?: { requests?: readonly LostRequest[]; request_id?: string; body?: object; changeDue?: number };
};

/** How long the servers of that time remembered a request. An older one would be stored a second time. */
const MEMORY_MS = 30 * 86_400_000;

/** After each sign-in: gives the company the requests that it had sent. Those that charge an account move with it. */
export function migrateRequests() {
  const { company_id, company } = currentSession()?.user ?? {};
  // A shop that began again under the same address has the number of the one before, which sent what is older.
  const madeAt = Date.parse(`${company?.created_at}`.replace(' ', 'T'));
  claim(sent => !sent.account && sent.company_id === company_id && !(sent.sentAt < madeAt));
  for (const key of storedKeys(`credit-payment:${apiConfig.apiBaseUrl}:${company_id}:`)) {
    const { begunAt: sentAt, left } = parseStored(readStored(key)) ?? {};
    if (sentAt < madeAt) continue;
    const areKept = readEach(left, ({ invoice, amount, request }: LostPart) => {
      const title = `${noteOfSale(invoice)}: ${writeAmount(amount)}`;
      return Date.now() - sentAt > MEMORY_MS || keepLost(request, { title, sentAt });
    });
    if (areKept.every(Boolean)) storeLasting(key, null);
  }
}

/**
 * Gives the company its requests. They lose the company's number, by which an open window of the earlier version knows
 * them: it would settle them, and the account that they charge would seem unpaid here.
 */
function claim(isTheirs: (sent: EarlierSent) => boolean) {
  for (const sent of allSent() as readonly EarlierSent[]) {
    const claimed = { ...sent, company: currentCompany(), company_id: undefined, isGuest: undefined };
    if (!sent.company && sent.isGuest === hasJoinedAnotherServer() && isTheirs(sent)) keep(claimed);
  }
}

/** The server is asked what became of the request. Without an id it cannot tell. */
function keepLost({ body, ...request }: LostRequest, about: Pick<Sent, 'title'> & Partial<Sent>) {
  const { request_id: id } = body;
  const sent: Sent = { ...newSent({ ...request, body, title: about.title }, id), ...about };
  return !id || keep({ ...sent, fate: { state: 'unknown' } });
}

/**
 * Moves the accounts of a terminal to its counter, once the server has confirmed that the terminal is the company's. They
 * may still be those of an earlier shop under the same address: the cashier sees it by their goods, which the counter
 * compares with the catalog (`isMigrated`), and closes them.
 */
export async function migrateAccounts(terminalId: string) {
  const accounts = accountsAt(terminalId);
  const last = `accounts:${hasJoinedAnotherServer() ? 'guest' : 'own'}:${terminalId}`;
  // A window that was opened before the update changes its accounts under the same lock.
  for (const key of [last, `pos-tabs:${terminalId}`, `pos-tabs:${terminalId}:waiting`])
    if (readStored(key)) await inTurn(key, () => moveAccounts(key, terminalId, accounts));
}

async function moveAccounts(key: string, terminalId: string, { change }: Accounts) {
  const { tabs, activeTabId, isGuest } = parseStored(readStored(key)) ?? {};
  // They wait until the device works with their server again.
  if (isGuest === !hasJoinedAnotherServer()) return;
  // The requests come first: an account whose charge has no answer yet must not be charged again.
  claim(({ account }) => account?.terminalId === terminalId);
  if (!readEach(tabs, (tab: EarlierTab) => keepAttempt(tab, terminalId)).every(Boolean)) return;
  const open = readEach(tabs, (tab: EarlierTab) => (tab.closed ? [] : [toAccount(tab)])).flat();
  const accounts = open.filter(tab => isWhole(tab) && hasData(tab));
  if (accounts.length === 0) return storeLasting(key, null);
  const isKept = await change(state => {
    const news = accounts.filter(({ id }) => !state.tabs.some(tab => tab.id === id));
    const isUnused = state.tabs.length === 1 && !state.tabs.some(hasData);
    return isUnused ? { tabs: news, activeTabId } : { ...state, tabs: [...state.tabs, ...news] };
  });
  // A window of an earlier version turns to the account that it finds here. Without one, it would keep what it shows.
  if (isKept) storeLasting(key, JSON.stringify({ tabs: [createPosTab()] }));
}

function keepAttempt({ id, name: title, attempt, changeDue = 0 }: EarlierTab, terminalId: string) {
  const account = { id, terminalId, changeDue: attempt?.changeDue ?? changeDue };
  const { request_id, body } = attempt ?? {};
  const requests = attempt?.requests ?? [
    { path: '/pos-cash/sales', method: 'POST', body: { ...body, request_id } },
  ];
  return requests.every((request, index) => keepLost(request, { title, ...(index === 0 && { account }) }));
}

function toAccount({ attempt, changeDue, cartItems = [], ...tab }: EarlierTab): PosTab {
  const { restoreMovement: sale } = tab;
  return {
    ...emptyAccount(),
    ...tab,
    cartItems: cartItems.map(toLine),
    // The first accounts kept these as text.
    orderLevelDiscount: Number(tab.orderLevelDiscount ?? 0),
    orderLevelTax: Number(tab.orderLevelTax ?? 0),
    // What was given on the sale itself goes with it.
    ...(sale && {
      orderLevelDiscount: 0,
      orderLevelTax: 0,
      restoreMovement: { ...(UNREAD as Partial<SavedSale>), ...sale },
    }),
  };
}

/** What an account knows of its saved sale until the server has told it. */
const UNREAD = { total_amount: 0, discount: 0, tax: 0, saleItems: [], payments: [], readAt: 0 };

function toLine(earlier: EarlierLine, index: number, lines: readonly EarlierLine[]): CartLine {
  const { discount = 0, tax = 0, ...line } = earlier;
  const rates = ratesOf({ ...line, unit_price: line.unit_price ?? 0, discount, tax });
  const key = keyOf(line);
  return besideSale({
    ...line,
    key: lines.findIndex(each => keyOf(each) === key) === index ? key : `${key}:${index}`,
    discount_rate: line.discount_rate || rates.discount_rate || undefined,
    tax_rate: line.tax_rate || rates.tax_rate || undefined,
    isMigrated: true,
  });
}

/** Lines had no key at first. Persons who share one know it by its product. */
const keyOf = ({ key, product_id, presentation }: CartLine) =>
  key ?? `${product_id}:${presentation?.presentation_id ?? 'base'}`;

/** A damaged record takes no others with it. */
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
