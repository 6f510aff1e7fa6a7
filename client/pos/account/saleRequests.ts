import { type Bill, isOnCredit } from '../bill/bill.ts';
import { amountsOf, type CartLine } from '../bill/cart.ts';
import { sumOf } from '../bill/money.ts';
import { clientOf, type Payment } from '../bill/posTab.ts';
import { splitNote } from '../bill/splitGuests.ts';

type SalePlace = { location_id: number | null | undefined; terminal_id: number };

/** Payments for a bill, or the client who buys it on credit. */
export type Charge = { payments: Payment[]; change: number } | { client_id: string };

/** Request that stores a new sale, or the changes of a saved one. */
export function saleRequest(bill: Bill, place: SalePlace, charge: Charge) {
  const { restoreMovement: saved, received } = bill;
  const isLent = 'client_id' in charge;
  const client_id = Number(isLent ? charge.client_id : payerOf(bill)) || null;
  // A sale on credit keeps the payments that it has received.
  const payments = isLent ? [...bill.finalPayments, ...bill.changeablePayments] : charge.payments;
  const sale = {
    client_id,
    known_client: knownClientOf(bill, client_id),
    discount: bill.orderLevelAmounts.discount,
    tax: bill.orderLevelAmounts.tax,
    notes: [saved?.notes ?? bill.notes, splitNote(bill)].filter(Boolean).join('\n'),
    saleItems: bill.lines.map(itemOf),
    payment_status: isLent ? 'PENDING' : 'PAID',
    status: isLent ? 'PENDING' : 'COMPLETED',
    payments,
    payment_method_id: payments[0]?.payment_method_id,
  };
  if (!saved) {
    const body = { ...place, ...sale, cancelled_sale: cancelledSaleOf(bill) };
    return { path: '/pos-cash/sales', method: 'POST', body } as const;
  }
  const { sale_id, invoice_number, sale_date } = saved;
  const changed = {
    ...sale,
    known_sale: { invoice_number, sale_date },
    // The server refuses the request if another terminal has taken money for the sale meanwhile.
    paid_before: sumOf(received),
  };
  return { path: `/pos-sales/${sale_id}`, method: 'PUT', body: changed } as const;
}

/** Cancelled sale that a bill replaces. The server refuses it if another sale has replaced it since. */
function cancelledSaleOf({ cancelledSale }: Bill) {
  if (!cancelledSale) return undefined;
  const { sale_id, invoice_number, sale_date, replaced_by } = cancelledSale;
  return { sale_id, invoice_number, sale_date, replaced_by: replaced_by?.invoice_number };
}

/** Client of a sale that is paid. A debt stays with its client: only an administrator can move it to the selected one. */
const payerOf = (bill: Bill) => {
  const client = bill.restoreMovement?.client_id;
  return isOnCredit(bill) ? client || bill.selectedClientId : bill.selectedClientId || client;
};

/** Description by which the server recognizes another client who has got the same key. */
function knownClientOf(bill: Bill, client_id: number | null) {
  const client = clientOf(bill, client_id);
  return client && { name: client.name, created_at: client.created_at };
}

function itemOf(line: CartLine) {
  const {
    product_id,
    product,
    sold_item_id,
    presentation,
    quantity,
    unit_price,
    cost_price,
    discount_rate,
    tax_rate,
  } = line;
  const { discount, tax } = amountsOf(line);
  return {
    product_id,
    product_created_at: product.created_at,
    sold_item_id,
    presentation_id: presentation?.presentation_id,
    presentation_name: presentation?.name,
    presentation_equivalence_units: presentation?.equivalence_units,
    quantity,
    unit_price,
    cost_price,
    discount,
    tax,
    discount_rate,
    tax_rate,
  };
}
