import { amountsBesideLines } from '../../../server/utils/amounts.ts';
import { writeAmount } from '../../shell/values/amounts.ts';
import type { CartLine } from '../cart/cart.ts';
import { sumOf } from '../checkout/payments.ts';
import type { PosSale, SaleItem } from '../records.ts';
import { newId } from './newId.ts';
import { createPosTab, type PosTab } from './posTab.ts';

/** Opens a saved sale as an account, to be changed on the screen that sells. */
export function saleToPosTab(sale: PosSale): PosTab {
  const { sale_id, invoice_number, payment_status } = sale;
  const beside = amountsBesideLines(sale, sale.saleItems);
  return {
    ...createPosTab(`Factura ${invoice_number}`),
    cartItems: sale.saleItems.map(restoredCartItem),
    selectedClientId: sale.client_id ? String(sale.client_id) : '',
    notes: sale.notes ?? '',
    orderLevelDiscount: Math.max(0, beside.discount),
    orderLevelTax: Math.max(0, beside.tax),
    // One row for each method, though its money may have come on several days.
    splitPayments: [...Map.groupBy(sale.payments, payment => payment.payment_method_id)].map(
      ([payment_method_id, payments]) => ({
        id: newId(),
        payment_method_id,
        amount: writeAmount(sumOf(payments)),
      }),
    ),
    restoreMovement: { sale_id, invoice_number, payment_status },
  };
}

function restoredCartItem(item: SaleItem): CartLine {
  const { product_id, quantity, unit_price, cost_price, discount, tax, presentation } = item;
  return {
    product_id,
    ...(presentation && { presentation }),
    quantity,
    unit_price,
    cost_price,
    discount,
    tax,
    discount_rate: 0,
    tax_rate: 0,
    restored_quantity: quantity,
    product: {
      name: item.product?.name ?? `Producto #${product_id}`,
      item_type: item.item_type ?? item.product?.item_type ?? 'product',
      image: item.product?.image ?? null,
      unit: item.product?.unit ?? null,
      selling_price: unit_price,
    },
  };
}
