import { difference } from '../../../shared/money.ts';
import { isSettlementNote } from '../../../shared/settlementNotes.ts';
import { HttpError } from '../../lib/errors.ts';
import { businessDay } from '../../utils/businessTime.ts';
import type { RequestUser } from '../access/requestUser.ts';
import { sumOf } from '../cash/salePayments.ts';
import { ensureTerminalAccess, placeOfSale, requireRightAt } from '../terminals/rightAt.ts';
import { requireNoRegister } from '../terminals/saleRegister.ts';
import {
  CANCEL,
  isSamePlace,
  LEND,
  type Place,
  requireAdministrator,
  requireMaySellAt,
} from '../terminals/saleRights.ts';
import type { ChangePlan } from './changePlan.ts';
import { isLowered, type Worth } from './loweredSales.ts';
import { debtOf, isOnCredit } from './saleDebts.ts';
import type { SavedSale } from './savedSale.ts';
import type { WantedSale } from './wantedSale.ts';

/** What decides who may change a sale. */
interface Sale extends Worth, Place {
  status: string;
  payment_status: string;
  client_id: number | null;
  sale_date: string;
  payments: readonly { amount: number }[];
}

/** Asked for at the terminal where the sale was made, and at that where it belongs from now on. */
const TAKE_BACK = 'cart.quantity.decrease';
/** For administrators alone, like cancelling. */
const REWRITE = 'Only administrators can change the date, the debtor or the received money of a sale';

type Right = typeof TAKE_BACK | typeof REWRITE | typeof LEND | typeof CANCEL;

const NO_MORE_CHANGES = 'No se puede editar una cuenta fiada liquidada. Anula la venta o registra un ajuste.';

/**
 * The rights that it takes to make the one sale of the other. Whatever asks for none is daily work at the till: more
 * goods, money for what is owed, another way of paying. Which sales change at all is said below, and what of their money
 * stays as it is in `moneyPlan.ts`.
 */
export function rightsFor(before: Sale, after: Sale, currency: string) {
  // A cancelled sale has given back everything.
  const isStanding = before.status !== 'CANCELLED';
  const isMoved = !isSamePlace(before, after);
  const isForAnother = before.client_id !== after.client_id;
  const [paid, pays] = [sumOf(before.payments), sumOf(after.payments)];
  const [owed, owes] = [debtOf(before, paid, currency), debtOf(after, pays, currency)];
  const isLent = owes > owed || (owes > 0 && (isMoved || isForAnother));
  const isPassedOn = owed > 0 && owes > 0 && isForAnother && before.client_id !== null;
  // Money leaves a sale with its goods, and not by itself.
  const isMissing = isStanding && difference(Math.min(paid, after.total_amount), pays, currency) > 0;
  // Whoever takes up a cancelled sale sells it today.
  const hasOtherDate = isStanding
    ? before.sale_date !== after.sale_date
    : businessDay(after.sale_date) !== businessDay();
  const asked: (Right | false)[] = [
    after.status === 'CANCELLED' && CANCEL,
    isStanding && (isMoved || isLowered(before, after)) && TAKE_BACK,
    isLent && LEND,
    (isPassedOn || isMissing || hasOtherDate) && REWRITE,
  ];
  const rights = asked.filter(right => right !== false);
  // A debt that has received money may grow and be paid, no more.
  const isPartPaid = isOnCredit(before) && before.payments.length > 0;
  if (isPartPaid && rights.some(right => right !== LEND)) throw new HttpError(400, NO_MORE_CHANGES);
  return rights;
}

/** Refuses a change for which somebody lacks a right, or does not reach the register that takes its money. */
export async function requireRightToChange(
  { sale, received, currency }: SavedSale,
  { columns, lines = sale.saleItems, money, payments }: ChangePlan,
  seller: RequestUser,
): Promise<void> {
  const before = { ...sale, payments: received };
  const after = { ...columns, saleItems: lines, payments };
  const places = isSamePlace(before, after) ? [before] : [before, after];
  for (const right of rightsFor(before, after, currency)) {
    if (right === CANCEL || right === REWRITE) requireAdministrator(seller, right);
    else for (const place of places) await requireRightAt(placeOfSale(place), right, seller);
  }
  // There it is sold anew.
  if (places.length > 1 || before.status === 'CANCELLED') await requireMaySellAt(after, seller);
  const { register } = money ?? {};
  if (register?.terminal_id)
    await ensureTerminalAccess({ kind: 'terminal', terminal_id: register.terminal_id }, seller);
  else if (register?.session_id === null) await requireNoRegister(after, seller);
}

/** A sale on credit that was paid off changes no more. One that has received a part takes more goods, and money. */
export function requireChangeable({ sale, received }: SavedSale, { about, status }: WantedSale): void {
  if (sale.status === 'CANCELLED' && status !== 'COMPLETED') {
    throw new HttpError(400, 'Cannot update a cancelled sale');
  }
  if (about === 'notes' || (about !== 'sale' && isOnCredit(sale))) return;
  if (received.some(({ notes }) => sale.payment_status === 'PENDING' || isSettlementNote(notes))) {
    throw new HttpError(400, NO_MORE_CHANGES);
  }
}
