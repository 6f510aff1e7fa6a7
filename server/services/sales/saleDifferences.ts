import { difference } from '../../../shared/money.ts';
import { isSettlementNote } from '../../../shared/settlementNotes.ts';
import { HttpError } from '../../lib/errors.ts';
import { businessDay } from '../../utils/businessTime.ts';
import type { RequestUser } from '../access/requestUser.ts';
import { sumOf } from '../cash/salePayments.ts';
import {
  CANCEL,
  isOnCredit,
  isSamePlace,
  LEND,
  requireAdministrator,
  requireMaySellAt,
  requireRightAt,
} from '../terminals/saleRights.ts';
import { isLowered } from './loweredSales.ts';
import type { SaleForm } from './posSaleService.ts';
import type { ReceivedPayment } from './receivedPayments.ts';
import type { StoredSale } from './saleChanges.ts';
import type { getSaleById } from './saleReading.ts';

type Sale = Awaited<ReturnType<typeof getSaleById>>;

/** Asked for at the terminal where the sale was made, and at that where it belongs from now on. */
const TAKE_BACK = 'cart.quantity.decrease';
/** For administrators alone, like cancelling. */
const REWRITE = 'Only administrators can change the date, the debtor or the received money of a sale';

type Right = typeof TAKE_BACK | typeof LEND | typeof CANCEL | typeof REWRITE;

/**
 * Who may change what of a saved sale: in what it can differ afterwards, by the words of the activity log, and the right
 * that this asks for. Whatever asks for none is daily work at the till: more goods, money for what is owed, another way
 * of paying. Which sales change at all is said below, and what of their money stays as it is in `moneyDivision.ts`.
 */
export function compareSales(before: Sale, after: Sale, currency: string) {
  // A cancelled sale has given back everything.
  const isStanding = before.status !== 'CANCELLED';
  const isMoved = !isSamePlace(before, after);
  const isForAnother = before.client_id !== after.client_id;
  const debtOf = (sale: Sale) =>
    isOnCredit(sale) ? difference(sale.total_amount, receivedOf(sale), currency) : 0;
  const [owed, owes] = [debtOf(before), debtOf(after)];
  const isLent = owes > owed || (owes > 0 && (isMoved || isForAnother));
  const isPassedOn = owed > 0 && owes > 0 && isForAnother && before.client_id !== null;
  // Money leaves a sale with its goods, and not by itself.
  const stays = Math.min(receivedOf(before), after.total_amount);
  const isMissing = isStanding && difference(stays, receivedOf(after), currency) > 0;
  // Whoever takes up a cancelled sale sells it today.
  const hasOtherDate = isStanding
    ? before.sale_date !== after.sale_date
    : businessDay(after.sale_date) !== businessDay();

  const row = (word: string, read: (sale: Sale, other: Sale) => unknown, right: Right | false = false) => ({
    word,
    right,
    was: read(before, after),
    is: read(after, before),
  });
  return [
    row('status', sale => sale.status, after.status === 'CANCELLED' && CANCEL),
    row('goods', goodsOnlyIn),
    row('total', sale => sale.total_amount, isStanding && isLowered(before, after) && TAKE_BACK),
    row('place', placeOf, isStanding && isMoved && TAKE_BACK),
    row('debt', debtOf, isLent && LEND),
    row('client', clientOf, isPassedOn && REWRITE),
    row('payment', methodsOf, isMissing && REWRITE),
    row('date', sale => sale.sale_date, hasOtherDate && REWRITE),
  ];
}

type Differences = ReturnType<typeof compareSales>;

const receivedOf = ({ payments }: Sale) => sumOf(payments);

const SETTLED = 'No se puede editar una cuenta fiada liquidada. Anula la venta o registra un ajuste.';

/** What a request says that pays a sale on credit, and leaves the rest of it alone. */
const PAYING = ['payments', 'payment_method_id', 'payment_status', 'status'];

/** A sale on credit that was paid off changes no more. One that has received a part takes more goods, and money. */
export function requireChangeable(
  sale: StoredSale,
  received: readonly ReceivedPayment[],
  changes: SaleForm,
): void {
  if (sale.status === 'CANCELLED' && changes.status !== 'COMPLETED') {
    throw new HttpError(400, 'Cannot update a cancelled sale');
  }
  const isOwed = isOnCredit(sale);
  if (isOwed && changes.saleItems) return;
  const named = Object.entries(changes).flatMap(([name, value]) => (value === undefined ? [] : name));
  const free = ['notes', 'paid_before', ...(isOwed ? PAYING : [])];
  if (named.every(name => free.includes(name))) return;
  if (received.some(({ notes }) => sale.payment_status === 'PENDING' || isSettlementNote(notes))) {
    throw new HttpError(400, SETTLED);
  }
}

/** Refuses a change for which somebody lacks a right. A debt that has received money may grow and be paid, no more. */
export async function requireRightToChange(
  before: Sale,
  after: Sale,
  differences: Differences,
  seller: RequestUser,
): Promise<void> {
  const rights = differences.flatMap(({ right }) => right || []);
  const isPartPaid = isOnCredit(before) && before.payments.length > 0;
  if (isPartPaid && rights.some(right => right !== LEND)) throw new HttpError(400, SETTLED);
  const places = isSamePlace(before, after) ? [before] : [before, after];
  for (const right of rights) {
    if (right === CANCEL || right === REWRITE) requireAdministrator(seller, right);
    else for (const place of places) await requireRightAt(place, right, seller);
  }
  // There it is sold anew.
  if (places.length > 1 || before.status === 'CANCELLED') await requireMaySellAt(after, seller);
}

/** What the activity log says of a change: each thing that differs, as it was and as it is. */
export function describeChange(differences: Differences): Record<string, unknown> {
  const changed = differences.filter(({ was, is }) => was !== is);
  return Object.assign(
    {},
    ...changed.map(({ word, was, is }) => ({ [`old_${word}`]: was, [`new_${word}`]: is })),
  );
}

/** The log cuts what is too long for it, and half a description could not be read as JSON. */
const joined = (texts: readonly string[]) => texts.join(', ').slice(0, 1000);

const goodsOf = ({ saleItems }: Sale) =>
  saleItems.map(({ quantity, unit_price, presentation, product, product_id }) => {
    const names = [presentation?.name, product?.name ?? product_id];
    return `${quantity} ${names.filter(Boolean).join(' ')} (${unit_price})`;
  });

function goodsOnlyIn(sale: Sale, other: Sale): string {
  const others = goodsOf(other);
  return joined(goodsOf(sale).filter(text => !others.includes(text)));
}

const placeOf = ({ location, terminal }: Sale) =>
  joined([location?.name, terminal?.terminal_name].flatMap(name => name ?? []));

/** Two clients may share a name. */
const clientOf = ({ client }: Sale) => client && `${client.name} #${client.client_id}`;

const methodsOf = ({ payments }: Sale) =>
  joined([...new Set(payments.map(({ paymentMethod }) => paymentMethod.name ?? ''))]);
