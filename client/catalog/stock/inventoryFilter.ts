import type { QueryField, QueryFields } from '../../shell/filter/queryFilter.ts';
import type { Dictionary, Translate } from '../../shell/texts/translator.ts';
import { valueAtCost } from '../products/catalogValue.ts';
import type { StockRow } from './stockGrid.ts';

/** Available quantities up to this one count as low stock. */
const MAX_LOW_STOCK = 5;

/** Stock status of a product at a location, without the reserved quantity. */
export function stockStatusOf({ available_quantity }: StockRow) {
  if (available_quantity <= 0) return 'out';
  return available_quantity <= MAX_LOW_STOCK ? 'low' : 'ok';
}

export const stockValueOf = ({ product, available_quantity }: StockRow) =>
  valueAtCost(product.cost_price, available_quantity);

/** Fields by which the inventory can be filtered. */
export function inventoryFilterFields(t: Translate): QueryFields<StockRow> {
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
    field('inventory_value', stockValueOf, 'money'),
    field('status', row => t(`inventoryOverview.statuses.${stockStatusOf(row)}`)),
  ];
}
