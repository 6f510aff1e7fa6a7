import { noteOfSale } from '../../../server/utils/settlementNotes.ts';
import { newId } from '../../shell/records/newId.ts';
import { currentSession } from '../../shell/session/session.ts';
import { amountsOf, type CartLine } from '../bill/cart.ts';
import { type Attempt, isPartPaid, type Payment, type PosTab } from '../bill/posTab.ts';
import { splitNote } from '../bill/splitGuests.ts';

interface Counter {
  location_id: number | null | undefined;
  terminal_id: number;
}

/** What the server is asked for a sale. Without payments the sale is on credit. */
export function requestsFor(tab: PosTab, counter: Counter, payments: Payment[]): Attempt['requests'] {
  // The device tells by them whose sale it was, and whether it is stored.
  const sent = { request_id: newId(), company_id: currentSession()?.user.company_id ?? null };
  const { sale_id, invoice_number, received } = tab.restoreMovement ?? {};
  if (isPartPaid(tab)) {
    const notes = noteOfSale(invoice_number);
    const body = {
      ...sent,
      terminal_id: counter.terminal_id,
      payments: payments.map(payment => ({ ...payment, notes })),
    };
    return [{ path: `/pos-cash/sales/${sale_id}/settle`, method: 'POST', body }];
  }
  const sale = {
    ...sent,
    ...contentOf(tab),
    ...(payments.length > 0 ? paidBy(payments) : lent(received)),
  };
  return sale_id
    ? [{ path: `/pos-sales/${sale_id}`, method: 'PUT', body: sale }]
    : [{ path: '/pos-cash/sales', method: 'POST', body: { ...counter, ...sale } }];
}

/** What a saved sale has received stays paid. */
const lent = (received: readonly Payment[] = []) => ({
  payment_status: 'PENDING',
  status: 'PENDING',
  payments: received.map(({ payment_method_id, amount }) => ({ payment_method_id, amount })),
  payment_method_id: undefined,
});

const paidBy = (payments: Payment[]) => ({
  payment_status: 'PAID',
  status: 'COMPLETED',
  payments,
  payment_method_id: payments[0]?.payment_method_id,
});

const contentOf = (tab: PosTab) => ({
  client_id: Number(tab.selectedClientId) || null,
  discount: tab.orderLevelDiscount,
  tax: tab.orderLevelTax,
  notes: [tab.notes, splitNote(tab)].filter(Boolean).join('\n'),
  saleItems: tab.cartItems.map(itemOf),
});

function itemOf(line: CartLine) {
  const { product_id, sold_item_id, presentation, quantity, unit_price, cost_price } = line;
  const { discount, tax } = amountsOf(line);
  return {
    product_id,
    sold_item_id,
    presentation_id: presentation?.presentation_id,
    presentation_equivalence_units: presentation?.equivalence_units,
    quantity,
    unit_price,
    cost_price,
    discount,
    tax,
  };
}
