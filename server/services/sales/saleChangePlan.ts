import { roundMoney, saleLevelAmounts } from '../../../shared/amounts.ts';
import { difference } from '../../../shared/money.ts';
import { HttpError } from '../../lib/errors.ts';
import { PosTerminal } from '../../model/sales/posTerminal.ts';
import { normalizeBusinessDateTime } from '../../utils/businessTime.ts';
import { sumOf } from '../cash/salePayments.ts';
import { findCompanyRecord } from '../companyRecords.ts';
import { planPaymentChanges } from './paymentChanges.ts';
import { calculateSaleTotals, requireSalePlace } from './posSaleService.ts';
import type { SaleUpdate } from './readSaleUpdate.ts';
import { defaultStatusOf, isOnCredit, settledStatusIfPaid } from './saleDebts.ts';
import { buildSaleItemsData, findProducts } from './saleLines.ts';
import { findStockLevels, planStockMovements, validateStock } from './saleStock.ts';
import type { SavedSale } from './savedSale.ts';

/** Reads the data that planning a change needs in addition to the saved sale: products, place and stock. */
export async function readChangeContext(saved: SavedSale, update: SaleUpdate) {
  const { sale } = saved;
  const { sale_id, company_id, saleItems } = sale;
  // The lines of a cancelled sale lose their keys here. A request that names them was made before the cancellation, and
  // is refused.
  const isCancelled = sale.status === 'CANCELLED';
  const sold = isCancelled ? saleItems.map(line => ({ ...line, item_id: 0 })) : saleItems;
  const { lines, products } = update.saleItems
    ? await buildSaleItemsData(company_id, update.saleItems, sold, isCancelled ? [] : sold)
    : { lines: undefined, products: await findProducts(company_id, saleItems) };
  const isNewlyOnCredit = isOnCredit(nextStatuses(sale, update)) && !isOnCredit(sale);
  // A client with debts cannot be deleted, so a sale to a deleted client must not become a debt.
  const known = isNewlyOnCredit ? { ...sale, client_id: null } : sale;
  const { known_client } = update.seen;
  const place = await requireSalePlace({ ...sale, ...update.place, known_client }, company_id, known);
  const isSameTerminal = place.terminal_id === sale.terminal_id;
  const terminal = isSameTerminal
    ? sale.terminal
    : await findCompanyRecord(PosTerminal, place.terminal_id, company_id);
  return {
    ...saved,
    lines,
    products,
    place,
    terminal,
    stockLevels: await findStockLevels(products, sale_id),
  };
}

export type SaleChangePlan = ReturnType<typeof planSaleChange>;

/**
 * Calculates the result of an update before anything is stored. Members that the update leaves out keep their values.
 */
export function planSaleChange(facts: Awaited<ReturnType<typeof readChangeContext>>, update: SaleUpdate) {
  const { sale, received, currency, lines, products, place, terminal, stockLevels } = facts;
  const { sale_date, notes, amounts } = update;
  const next = {
    ...place,
    ...nextStatuses(sale, update),
    ...(lines
      ? calculateSaleTotals(lines, { ...saleLevelAmounts(sale, sale.saleItems), ...amounts })
      : readTotals(sale, amounts, currency)),
    sale_date: sale_date === undefined ? sale.sale_date : normalizeBusinessDateTime(sale_date),
    notes: notes === undefined ? sale.notes : notes,
  };
  // Returned goods go back to the locations they came from, and are taken from there again while the sale still holds
  // them.
  const taken = stockLevels.map(level => ({ ...level, quantity: level.taken }));
  const back = planStockMovements('IN', sale, products, taken);
  const isMoved = next.location_id !== sale.location_id;
  // The terminal may have moved since the sale was made. Additional goods come from its current location, whose stock
  // the cashier sees.
  const { location_id } = isMoved || !terminal || terminal.deleted_at ? next : terminal;
  const held = { ...next, location_id, saleItems: lines ?? sale.saleItems };
  const movements = [...back, ...planStockMovements('OUT', held, products, isMoved ? [] : back)];
  validateStock(movements, stockLevels, products);
  const money = planPaymentChanges(facts, next, update);
  const payments = money ? [...money.kept, ...money.created] : received;
  const { payment_method_id } = money ?? sale;
  const columns = { ...next, ...settledStatusIfPaid(next, sumOf(payments), currency), payment_method_id };
  return { columns, lines, products, movements, money, payments };
}

const nextStatuses = (sale: SavedSale['sale'], { status, payment_status }: SaleUpdate) => ({
  status: status ?? (payment_status && defaultStatusOf(payment_status)) ?? sale.status,
  payment_status: payment_status ?? sale.payment_status,
});

/** Without new lines, only discount and tax change the total, and the total of the request must match. */
function readTotals(sale: SavedSale['sale'], amounts: SaleUpdate['amounts'], currency: string) {
  const read = (name: keyof typeof amounts) => roundMoney(amounts[name] ?? sale[name]);
  const [discount, tax] = [read('discount'), read('tax')];
  const total_amount = roundMoney(sale.total_amount + sale.discount - discount + tax - sale.tax);
  if (difference(read('total_amount'), total_amount, currency) !== 0) {
    throw new HttpError(400, 'Sale total must match its lines, discount and tax');
  }
  return { subtotal: sale.subtotal, discount, tax, total_amount };
}
