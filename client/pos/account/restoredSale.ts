import { amountsBesideLines } from '../../../server/utils/amounts.ts';
import { isSettlementNote } from '../../../server/utils/settlementNotes.ts';
import { newId } from '../../shell/records/newId.ts';
import type { CartLine } from '../bill/cart.ts';
import { createPosTab, nextTableName, type PosTab } from '../bill/posTab.ts';
import type { PosSale, SaleItem } from '../records.ts';

/**
 * Opens a saved sale as an account, to be changed on the screen that sells. A cancelled one gave back its goods and its
 * money, and opens as a new sale.
 */
export function saleToPosTab(sale: PosSale, tabs: readonly PosTab[] = []): PosTab {
  const isCancelled = sale.status === 'CANCELLED';
  const beside = amountsBesideLines(sale, sale.saleItems);
  return {
    ...createPosTab(isCancelled ? nextTableName(tabs) : `Factura ${sale.invoice_number}`),
    cartItems: sale.saleItems.map(item => ({
      ...restoredCartItem(item),
      ...(!isCancelled && { sold_item_id: item.item_id, restored_quantity: item.quantity }),
    })),
    selectedClientId: sale.client_id ? String(sale.client_id) : '',
    notes: sale.notes ?? '',
    orderLevelDiscount: Math.max(0, beside.discount),
    orderLevelTax: Math.max(0, beside.tax),
    ...(!isCancelled && { restoreMovement: movementOf(sale) }),
  };
}

/** Lent and then paid on account: such a sale changes no more. */
export const isSettledCredit = ({ payment_status, payments }: PosSale) =>
  payment_status === 'PAID' && payments.some(({ notes }) => isSettlementNote(notes));

/** What the account must know of the sale that it changes. */
export const movementOf = ({ sale_id, invoice_number, payment_status, payments }: PosSale) => ({
  sale_id,
  invoice_number,
  payment_status,
  received: payments.map(({ payment_method_id, amount, paymentMethod, is_counted = false }) => ({
    payment_method_id,
    amount,
    name: paymentMethod?.name ?? null,
    is_counted,
  })),
});

function restoredCartItem(item: SaleItem): CartLine {
  const { product_id, quantity, unit_price, cost_price, discount, tax, presentation } = item;
  return {
    key: newId(),
    product_id,
    ...(presentation && { presentation }),
    quantity,
    unit_price,
    cost_price,
    discount,
    tax,
    discount_rate: 0,
    tax_rate: 0,
    product: {
      name: item.product?.name ?? `Producto #${product_id}`,
      item_type: item.item_type ?? item.product?.item_type ?? 'product',
      image: item.product?.image ?? null,
      unit: item.product?.unit ?? null,
      inventoryUnit: item.product?.inventoryUnit ?? null,
      selling_price: unit_price,
    },
  };
}
