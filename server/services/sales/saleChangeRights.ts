import { difference } from '../../../shared/money.ts';
import { isSettlementNote } from '../../../shared/settlementNotes.ts';
import { HttpError } from '../../lib/errors.ts';
import { businessDay } from '../../utils/businessTime.ts';
import type { RequestUser } from '../access/requestUser.ts';
import { sumOf } from '../cash/salePayments.ts';
import { ensureTerminalAccess, placeOfSale, requireRightAt } from '../terminals/placeRights.ts';
import { requireNoRegister } from '../terminals/saleRegister.ts';
import {
  CANCEL_SALE,
  isSamePlace,
  type Place,
  requireAdministrator,
  requireMaySellAt,
  SELL_ON_CREDIT,
} from '../terminals/saleRights.ts';
import { isSaleReduced, type SaleValue } from './isSaleReduced.ts';
import type { SaleUpdate } from './readSaleUpdate.ts';
import type { SaleChangePlan } from './saleChangePlan.ts';
import { debtOf, isOnCredit } from './saleDebts.ts';
import type { SavedSale } from './savedSale.ts';

/** Members of a sale that decide who may change it. */
interface Sale extends SaleValue, Place {
  status: string;
  payment_status: string;
  client_id: number | null;
  sale_date: string;
  payments: readonly { amount: number }[];
}

/** Right to reduce a sale. If the sale moves, it is required at both terminals. */
const REDUCE_SALE = 'cart.quantity.decrease';
/** Right that only administrators have, like cancelling a sale. Its value is the error message for other users. */
const REWRITE_SALE = 'Only administrators can change the date, the debtor or the received money of a sale';

type Right = typeof REDUCE_SALE | typeof REWRITE_SALE | typeof SELL_ON_CREDIT | typeof CANCEL_SALE;

const NO_MORE_CHANGES = 'No se puede editar una cuenta fiada liquidada. Anula la venta o registra un ajuste.';
const PARTLY_PAID =
  'Esta cuenta fiada ya tiene abonos: solo recibe más productos y pagos, a nombre del mismo cliente.';

/**
 * Rights that are required to change a sale from `before` to `after`. Everyday work requires none: more goods, payments
 * for debts, another payment method. `requireChangeable` decides which sales can change at all, and `paymentChanges.ts`
 * which of their payments stay.
 */
export function rightsForSaleChange(before: Sale, after: Sale, currency: string) {
  // A cancelled sale has already returned its goods and money.
  const isActive = before.status !== 'CANCELLED';
  const isMoved = !isSamePlace(before, after);
  const hasOtherClient = before.client_id !== after.client_id;
  const [paid, pays] = [sumOf(before.payments), sumOf(after.payments)];
  const [owed, owes] = [debtOf(before, paid, currency), debtOf(after, pays, currency)];
  const isMoreOnCredit = owes > owed || (owes > 0 && (isMoved || hasOtherClient));
  const hasOtherDebtor = owed > 0 && owes > 0 && hasOtherClient && before.client_id !== null;
  // Payments may only decrease together with the goods.
  const isMoneyRemoved = isActive && difference(Math.min(paid, after.total_amount), pays, currency) > 0;
  // Reopening a cancelled sale counts as a sale of today.
  const hasOtherDate = isActive
    ? before.sale_date !== after.sale_date
    : businessDay(after.sale_date) !== businessDay();
  const asked: (Right | false)[] = [
    after.status === 'CANCELLED' && CANCEL_SALE,
    isActive && (isMoved || isSaleReduced(before, after)) && REDUCE_SALE,
    isMoreOnCredit && SELL_ON_CREDIT,
    (hasOtherDebtor || isMoneyRemoved || hasOtherDate) && REWRITE_SALE,
  ];
  const rights = asked.filter(right => right !== false);
  // A partly paid debt can only grow or be paid.
  const isPartPaid = isOnCredit(before) && before.payments.length > 0;
  if (isPartPaid && rights.some(right => right !== SELL_ON_CREDIT)) throw new HttpError(400, PARTLY_PAID);
  return rights;
}

/** Refuses a change if the user lacks a required right, or has no access to the register that takes the money. */
export async function requireRightToChange(
  { sale, received, currency }: SavedSale,
  { columns, lines = sale.saleItems, money, payments }: SaleChangePlan,
  seller: RequestUser,
): Promise<void> {
  const before = { ...sale, payments: received };
  const after = { ...columns, saleItems: lines, payments };
  const places = isSamePlace(before, after) ? [before] : [before, after];
  for (const right of rightsForSaleChange(before, after, currency)) {
    if (right === CANCEL_SALE || right === REWRITE_SALE) requireAdministrator(seller, right);
    else for (const place of places) await requireRightAt(placeOfSale(place), right, seller);
  }
  // At another place, or after a cancellation, the goods are sold again.
  if (places.length > 1 || before.status === 'CANCELLED') await requireMaySellAt(after, seller);
  const { register } = money ?? {};
  if (register?.terminal_id)
    await ensureTerminalAccess({ kind: 'terminal', terminal_id: register.terminal_id }, seller);
  else if (register?.session_id === null) await requireNoRegister(after, seller);
}

/**
 * Refuses changes of a cancelled sale, unless it is reopened, and of a settled sale on credit. A partly paid one
 * accepts more goods and payments.
 */
export function requireChangeable({ sale, received }: SavedSale, { about, status }: SaleUpdate): void {
  if (sale.status === 'CANCELLED' && status !== 'COMPLETED') {
    throw new HttpError(400, 'Cannot update a cancelled sale');
  }
  if (about === 'notes' || (about !== 'sale' && isOnCredit(sale))) return;
  if (received.some(({ notes }) => sale.payment_status === 'PENDING' || isSettlementNote(notes))) {
    throw new HttpError(400, NO_MORE_CHANGES);
  }
}
