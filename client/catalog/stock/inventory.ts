import type { QueryField, QueryFields } from '../../shell/filter/queryFilter.ts';
import type { Dictionary, Translate } from '../../shell/texts/translator.ts';
import { atCost } from '../products/catalogWorth.ts';
import type { StockRow } from './stockGrid.ts';

/** From here on downwards somebody should buy more. */
const LOW = 5;

/** Whether there is enough of a product at a location, after what is set aside. */
export function statusOf({ available_quantity }: StockRow) {
  if (available_quantity <= 0) return 'out';
  return available_quantity <= LOW ? 'low' : 'ok';
}

export const worthOfRow = ({ product, available_quantity }: StockRow) =>
  atCost(product.cost_price, available_quantity);

/** What the inventory can be narrowed by. */
export function inventoryFields(t: Translate): QueryFields<StockRow> {
  const field = (
    value: keyof Dictionary['inventoryOverview']['fields'],
    read: QueryField<StockRow>['read'],
    type: QueryField<StockRow>['type'] = 'text',
  ) => ({ value, label: t(`inventoryOverview.fields.${value}`), type, read });
  return [
    field('product_name', ({ product }) => product.name),
    field('sku', ({ product }) => product.sku),
    field('location_name', ({ location }) => location.name),
    field('stock_quantity', row => row.quantity, 'number'),
    field('reserved_quantity', row => row.reserved_quantity, 'number'),
    field('available_quantity', row => row.available_quantity, 'number'),
    field('inventory_value', worthOfRow, 'money'),
    field('status', row => t(`inventoryOverview.statuses.${statusOf(row)}`)),
  ];
}
