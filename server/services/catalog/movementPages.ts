import { db } from '../../lib/database.ts';
import { LOCATION_INDEX, PRODUCT_INDEX, TIME_INDEX } from '../../model/catalog/stockMovement.ts';
import { type Page, readFromNearerEnd, rowRangeOf } from '../../utils/pagination.ts';
import { findLocationKeys } from './stockService.ts';

/** Filters of the movement list, by column. */
export interface MovementFilters {
  product_id?: number;
  location_id?: number;
  movement_type?: string;
  reference_type?: string;
}

/** Up to this number, sorting is fast. With more movements, reading in order of time and skipping others is faster. */
const MAX_SORTED_ROWS = 100_000;

/** Keys on a page of a company's movements, newest first, and the total number. */
export async function findMovementPage(companyId: number, filters: MovementFilters, page: Page) {
  const locations = await findLocationKeys(companyId);
  const strangers = await findForeignProducts(companyId, locations);
  const given = { ...filters, locations, strangers };
  const conditions = [
    'location_id IN (:locations)',
    ...(strangers.length > 0 ? ['product_id NOT IN (:strangers)'] : []),
    ...Object.keys(filters).map(name => `${name} = :${name}`),
  ];
  const read = (what: string, index: string) =>
    `SELECT ${what} FROM stock_movements ${db.sql.byIndex(index)} WHERE ${conditions.join(' AND ')}`;

  const nearest = filters.product_id === undefined && strangers.length === 0 ? LOCATION_INDEX : PRODUCT_INDEX;
  const [row] = await db.selectArrays(read('COUNT(*)', nearest), given);
  const total = Number(row?.[0]);
  const rows = await readFromNearerEnd({ ...rowRangeOf(page), total }, (range, isReversed) => {
    const direction = isReversed ? 'ASC' : 'DESC';
    return db.selectArrays(
      `${read('movement_id', total > MAX_SORTED_ROWS ? TIME_INDEX : nearest)}
       ORDER BY created_at ${direction}, movement_id ${direction} LIMIT :limit OFFSET :offset`,
      { ...given, ...range },
    );
  });
  return { total, keys: rows.map(([key]) => key) };
}

/**
 * Products of other companies with movements at these locations, which only an earlier version allowed. Excluding these
 * few avoids reading the product of each movement.
 */
async function findForeignProducts(companyId: number, locations: number[]) {
  const rows = await db.selectArrays(
    `SELECT product_id FROM products WHERE company_id <> :companyId AND EXISTS (
       SELECT 1 FROM stock_movements AS movements
       WHERE movements.product_id = products.product_id AND movements.location_id IN (:locations))`,
    { companyId, locations },
  );
  return rows.map(([key]) => key);
}
