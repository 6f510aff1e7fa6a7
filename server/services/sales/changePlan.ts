import { amountsBesideLines, roundMoney } from '../../../shared/amounts.ts';
import { difference } from '../../../shared/money.ts';
import { HttpError } from '../../lib/errors.ts';
import { PosTerminal } from '../../model/sales/posTerminal.ts';
import { normalizeBusinessDateTime } from '../../utils/businessTime.ts';
import { sumOf } from '../cash/salePayments.ts';
import { findOwn } from '../ownRecords.ts';
import { planMoney } from './moneyPlan.ts';
import { calculateSaleTotals, requireSalePlace } from './posSaleService.ts';
import { isOnCredit, settledIf } from './saleDebts.ts';
import { buildSaleItemsData, findProducts } from './saleLines.ts';
import { findShelves, planMovements, validateStock } from './saleStock.ts';
import type { SavedSale } from './savedSale.ts';
import type { WantedSale } from './wantedSale.ts';

/** What a change needs to know beside the saved sale: the goods and the place that it names, and what lies on the shelves. */
export async function readFacts(saved: SavedSale, wanted: WantedSale) {
  const { sale } = saved;
  const { sale_id, company_id, saleItems } = sale;
  // Whoever names lines of a cancelled sale has not heard that it was, and is refused.
  const isGone = sale.status === 'CANCELLED';
  const sold = isGone ? saleItems.map(line => ({ ...line, item_id: 0 })) : saleItems;
  const { lines, products } = wanted.saleItems
    ? await buildSaleItemsData(company_id, wanted.saleItems, sold, isGone ? [] : sold)
    : { lines: undefined, products: await findProducts(company_id, saleItems) };
  const isLentNow = isOnCredit(readStatuses(sale, wanted)) && !isOnCredit(sale);
  // A client who owes cannot be deleted, so one who was deleted cannot come to owe.
  const known = isLentNow ? { ...sale, client_id: null } : sale;
  const place = await requireSalePlace({ ...sale, ...wanted.place }, company_id, known);
  const isSameTill = place.terminal_id === sale.terminal_id;
  const till = isSameTill ? sale.terminal : await findOwn(PosTerminal, place.terminal_id, company_id);
  return { ...saved, lines, products, place, till, shelves: await findShelves(products, sale_id) };
}

export type ChangePlan = ReturnType<typeof planChange>;

/** All that a request makes of a saved sale, before anything is stored. Whatever it does not name stays as it is. */
export function planChange(facts: Awaited<ReturnType<typeof readFacts>>, wanted: WantedSale) {
  const { sale, received, currency, lines, products, place, till, shelves } = facts;
  const { sale_date, notes, amounts } = wanted;
  const next = {
    ...place,
    ...readStatuses(sale, wanted),
    ...(lines
      ? calculateSaleTotals(lines, { ...amountsBesideLines(sale, sale.saleItems), ...amounts })
      : readTotals(sale, amounts, currency)),
    sale_date: sale_date === undefined ? sale.sale_date : normalizeBusinessDateTime(sale_date),
    notes: notes === undefined ? sale.notes : notes,
  };
  // Each piece goes back to where it came from, and stays there as long as the sale holds it.
  const taken = shelves.map(shelf => ({ ...shelf, quantity: shelf.taken }));
  const back = planMovements('IN', sale, products, taken);
  const isMoved = next.location_id !== sale.location_id;
  // The terminal may stand elsewhere than when the sale was made: its shelf is the one that the till shows.
  const { location_id } = isMoved || !till || till.deleted_at ? next : till;
  const held = { ...next, location_id, saleItems: lines ?? sale.saleItems };
  const movements = [...back, ...planMovements('OUT', held, products, isMoved ? [] : back)];
  validateStock(movements, shelves, products);
  const money = planMoney(facts, next, wanted);
  const payments = money ? [...money.kept, ...money.come] : received;
  const { payment_method_id } = money ?? sale;
  const columns = { ...next, ...settledIf(next, sumOf(payments), currency), payment_method_id };
  return { columns, lines, products, movements, money, payments };
}

const readStatuses = (sale: SavedSale['sale'], { status, payment_status }: WantedSale) => ({
  // A sale is over once it is paid, unless the request says otherwise.
  status: status ?? (payment_status && (payment_status === 'PAID' ? 'COMPLETED' : 'PENDING')) ?? sale.status,
  payment_status: payment_status ?? sale.payment_status,
});

/** Without new lines the total follows the discount and the tax alone, and the request must have it right. */
function readTotals(sale: SavedSale['sale'], amounts: WantedSale['amounts'], currency: string) {
  const read = (name: keyof typeof amounts) => roundMoney(amounts[name] ?? sale[name]);
  const [discount, tax] = [read('discount'), read('tax')];
  const total_amount = roundMoney(sale.total_amount + sale.discount - discount + tax - sale.tax);
  if (difference(read('total_amount'), total_amount, currency) !== 0) {
    throw new HttpError(400, 'Sale total must match its lines, discount and tax');
  }
  return { subtotal: sale.subtotal, discount, tax, total_amount };
}
