import type { ProductChoice } from '../../catalog/catalog.ts';
import { storeLasting } from '../../shell/disk.ts';
import { allSent, keep, type Sent } from '../../shell/sending/sent.ts';
import { type RequestError, request } from '../../shell/session/api.ts';
import { currentCompany, currentSession } from '../../shell/session/session.ts';
import { hasJoinedAnotherServer } from '../../shell/start/device.ts';
import { storedKeys } from '../../shell/storage.ts';
import { type CartLine, ratesOf } from '../bill/cart.ts';
import { createPosTab, hasData, type PosTab } from '../bill/posTab.ts';
import { type Accounts, accountsAt } from './accounts.ts';
import { loadAccounts } from './accountsStorage.ts';
import { inTurn } from './inTurn.ts';

// The version before kept accounts and requests by numbers that every server gives out, from 1 on.

/** Where it kept the accounts of a terminal: of the device's own server, or of another one that it had joined. */
export const numberedPlace = (isGuest: boolean, terminalId: string) =>
  `accounts:${isGuest ? 'guest' : 'own'}:${terminalId}`;

/** Whom it had sent a request to. */
export type NumberedRequest = Sent & { company_id?: number | null; isGuest?: boolean };

type Names = ReadonlyMap<number, string | undefined>;

/**
 * Gives the company what is surely its own. All else stays where it is and waits for the company that left it, or for
 * nobody: a shop may have practised, and begun anew.
 */
export async function takeOverNumbered() {
  const company = currentCompany();
  for (const sent of allSent()) if (isFromHere(sent)) keep({ ...sent, company });
  const places = numberedPlace(hasJoinedAnotherServer(), '');
  for (const place of storedKeys(places)) {
    const names = await namesOfGoods(accountsIn(place));
    if (currentCompany() !== company) return;
    const accounts = accountsAt(place.slice(places.length));
    // A window of that version may still be open, and takes turns under this name.
    await inTurn(place, () => takeOver(place, names, accounts));
  }
}

/** A company that was made later has not sent it. */
function isFromHere({ company, company_id, isGuest, sentAt }: NumberedRequest) {
  const user = currentSession()?.user;
  const madeAt = Date.parse(`${user?.company?.created_at}`.replace(' ', 'T'));
  return (
    !company && company_id === user?.company_id && isGuest === hasJoinedAnotherServer() && sentAt > madeAt
  );
}

const accountsIn = (place: string) => loadAccounts(place).tabs.filter(hasData);

async function takeOver(place: string, names: Names, { change }: Accounts) {
  const accounts = accountsIn(place);
  const ours = accounts.filter(account => isSoldHere(account, names));
  if (accounts.length === 0) storeLasting(place, null);
  if (ours.length === 0) return;
  const isKept = await change(state => {
    const known = state.tabs.filter(hasData);
    const news = ours.filter(({ id }) => !known.some(tab => tab.id === id));
    // Nobody goes on with another table than before the update.
    const { activeTabId } = known.length > 0 ? state : loadAccounts(place);
    return { activeTabId, tabs: [...known, ...news.map(withRates)] };
  });
  // An open window of that version turns to what it finds here. If there were nothing, it would keep what it shows.
  const others = accounts.filter(account => !ours.includes(account));
  if (isKept) storeLasting(place, JSON.stringify({ tabs: [createPosTab(), ...others] }));
}

const goodsOf = ({ cartItems, restoreMovement }: PosTab) => [
  ...cartItems,
  ...(restoreMovement?.saleItems ?? []),
];

/** What the shop sells under the keys of these goods. */
async function namesOfGoods(accounts: readonly PosTab[]): Promise<Names> {
  const keys = new Set(accounts.flatMap(goodsOf).map(({ product_id }) => product_id));
  const nameOf = async (key: number) => {
    try {
      return (await request<ProductChoice>(`/products/${key}`)).data.name;
    } catch (error) {
      if ((error as RequestError).status !== 404) throw error;
      return undefined;
    }
  };
  return new Map(await Promise.all([...keys].map(async key => [key, await nameOf(key)] as const)));
}

/** In another shop the same keys mean other goods. One that was deleted since tells nothing. */
function isSoldHere(account: PosTab, names: Names) {
  const known = goodsOf(account).filter(({ product_id }) => names.get(product_id));
  return (
    known.length > 0 && known.every(({ product_id, product }) => product?.name === names.get(product_id))
  );
}

/** Discount and tax of a saved line were amounts, unless somebody had typed a rate. */
function withRates(account: PosTab): PosTab {
  const cartItems = account.cartItems.map(line => {
    const { discount = 0, tax = 0 } = line as CartLine & { discount?: number; tax?: number };
    const sold = ratesOf({ ...line, unit_price: line.unit_price ?? 0, discount, tax });
    return {
      ...line,
      discount_rate: line.discount_rate || sold.discount_rate || undefined,
      tax_rate: line.tax_rate || sold.tax_rate || undefined,
    };
  });
  return { ...account, cartItems };
}
