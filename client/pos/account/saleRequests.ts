import { amountsOf, type CartLine } from '../cart/cart.ts';
import type { Payment } from '../checkout/payments.ts';
import { splitNote } from '../split/splitGuests.ts';
import { newId } from './newId.ts';
import type { Attempt, PosTab } from './posTab.ts';

interface Counter {
  location_id: number | null | undefined;
  terminal_id: number;
}

/**
 * What the server is asked for a sale: one request, or two where a sale on credit that was opened again is paid now.
 * It is saved with its changes first and settled then, so that the money lands in the open register.
 * Without payments the sale is on credit.
 */
export function requestsFor(tab: PosTab, counter: Counter, payments: Payment[]): Attempt['requests'] {
  const request_id = newId();
  const sale = { ...contentOf(tab), ...(payments.length > 0 ? paidBy(payments) : ON_CREDIT) };
  const { sale_id, invoice_number, payment_status } = tab.restoreMovement ?? {};
  if (!sale_id) {
    return [{ path: '/pos-cash/sales', method: 'POST', body: { request_id, ...counter, ...sale } }];
  }
  const path = `/pos-sales/${sale_id}`;
  if (payments.length === 0 || payment_status === 'PAID') return [{ path, method: 'PUT', body: sale }];
  const { terminal_id } = counter;
  const notes = `Abono factura ${invoice_number}`;
  const settlement = { request_id, terminal_id, payments: payments.map(payment => ({ ...payment, notes })) };
  return [
    { path, method: 'PUT', body: { ...sale, ...ON_CREDIT } },
    { path: `/pos-cash/sales/${sale_id}/settle`, method: 'POST', body: settlement },
  ];
}

const ON_CREDIT = {
  payment_status: 'PENDING',
  status: 'PENDING',
  payments: [],
  payment_method_id: undefined,
};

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
  const { product_id, presentation, quantity, unit_price, cost_price } = line;
  const { discount, tax } = amountsOf(line);
  return {
    product_id,
    presentation_id: presentation?.presentation_id,
    quantity,
    unit_price,
    cost_price,
    discount,
    tax,
  };
}
