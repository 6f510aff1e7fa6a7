import { roundQuantity } from '../../../shared/amounts.ts';
import { subtractStock } from '../../../shared/packages.ts';
import { db } from '../../lib/database.ts';
import { HttpError } from '../../lib/errors.ts';
import { above, conditionOf } from '../../lib/model/conditions.ts';
import { Inventory } from '../../model/catalog/inventory.ts';
import { productsCondition } from '../../model/catalog/product.ts';
import { readNumber } from '../../utils/input.ts';
import { leadingInteger } from '../../utils/pagination.ts';
import { rethrowAsHttpError } from '../rethrowAsHttpError.ts';
import { findLocationKeys, requireStockPlace, type StockPlace } from './stockService.ts';

const stockCondition = async (companyId: number, query: Record<string, unknown>) => ({
  product_id: leadingInteger(query.product_id) || undefined,
  location_id: leadingInteger(query.location_id) || undefined,
  'product.and': [productsCondition(companyId)],
  and: [{ location_id: await findLocationKeys(companyId) }],
});

/** Available quantity of each product in all locations, without reserved stock. Products with none are left out. */
export async function getAvailableTotals(companyId: number, query: Record<string, unknown>) {
  const { sql, values } = conditionOf(Inventory, await stockCondition(companyId, query));
  const rows = await db.selectArrays(
    `SELECT product_id, SUM(quantity - COALESCE(reserved_quantity, 0)) FROM inventory
     WHERE quantity > COALESCE(reserved_quantity, 0) AND ${sql} GROUP BY product_id`,
    values,
  );
  return rows.map(([product_id, sum]) => ({
    product_id: Number(product_id),
    available_quantity: roundQuantity(Number(sum)),
  }));
}

/** Reserved and available stock of a company. With `include_all`, also where nothing is reserved. */
export async function getReservedQuantities(companyId: number, query: Record<string, unknown>) {
  const rows = await Inventory.findAll({
    where: {
      ...(await stockCondition(companyId, query)),
      reserved_quantity: query.include_all === 'true' ? undefined : above(0),
    },
    include: { product: { columns: ['name', 'sku'] }, location: { columns: ['name'] } },
    order: { product_id: 'asc', location_id: 'asc' },
  });
  return rows.map(row => {
    const quantity = row.quantity ?? 0;
    const reserved_quantity = row.reserved_quantity ?? 0;
    const available_quantity = Math.max(subtractStock(quantity, reserved_quantity), 0);
    return { ...row, quantity, reserved_quantity, available_quantity };
  });
}

/** Sets reserved quantities by product and location, all in one transaction. */
export async function updateReservedQuantities(companyId: number, items: unknown) {
  if (!Array.isArray(items)) throw new HttpError(400, 'reserved_quantities array is required');
  const stored = [];
  for (const { quantity, ...place } of items.map(readReservation)) {
    stored.push(await reserve(await requireStockPlace(place, companyId), quantity).catch(rethrowAsHttpError));
  }
  return stored;
}

function readReservation(item: Record<string, unknown> | null) {
  const { product_id, location_id, quantity } = item ?? {};
  if (!product_id || !location_id || (quantity ?? null) === null) {
    throw new HttpError(400, 'Each item must have product_id, location_id, and quantity');
  }
  const reserved = readNumber(quantity);
  if (reserved === undefined) throw new HttpError(400, 'Reserved quantity must be a number');
  if (reserved < 0) throw new HttpError(400, 'Reserved quantity cannot be negative');
  return { product_id, location_id, quantity: roundQuantity(reserved) };
}

/** Creates the stock record if the location has not had the product yet. */
async function reserve(place: StockPlace, reserved_quantity: number) {
  const created = (await Inventory.update({ reserved_quantity }, place)) === 0;
  if (created) await Inventory.upsert({ ...place, reserved_quantity });
  return { ...place, reserved_quantity, created };
}
