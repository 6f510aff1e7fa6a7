import { db } from '../../lib/database.ts';
import { BY_LOCATION, BY_PRODUCT, BY_TIME } from '../../model/catalog/stockMovement.ts';
import type { Page } from '../../utils/pagination.ts';
import { findLocationKeys } from './stockService.ts';

/** What the journal can be narrowed by, as its columns hold it. */
export interface MovementFilters {
  product_id?: number;
  location_id?: number;
  movement_type?: string;
  reference_type?: string;
}

/** So many movements are sorted in a moment. Of more, the wanted ones soon turn up among all in the order of time. */
const FEW = 100_000;

/** The keys of a page of a company's movements, the newest first, and how many there are in all. */
export async function findMovementPage(companyId: number, filters: MovementFilters, { page, limit }: Page) {
  const locations = await findLocationKeys(companyId);
  const strangers = await findStrangers(companyId, locations);
  const given = { ...filters, locations, strangers };
  const conditions = [
    'location_id IN (:locations)',
    ...(strangers.length > 0 ? ['product_id NOT IN (:strangers)'] : []),
    ...Object.keys(filters).map(name => `${name} = :${name}`),
  ];
  const read = (what: string, index: string) =>
    `SELECT ${what} FROM stock_movements ${db.sql.byIndex(index)} WHERE ${conditions.join(' AND ')}`;

  const nearest = filters.product_id === undefined && strangers.length === 0 ? BY_LOCATION : BY_PRODUCT;
  const [row] = await db.lists(read('COUNT(*)', nearest), given);
  const total = Number(row?.[0]);
  const offset = (page - 1) * limit;
  const size = Math.min(limit, total - offset);
  if (size <= 0) return { total, keys: [] };

  // Nobody waits for the last page: the nearer end of the journal is read.
  const behind = total - offset - size;
  const isFromEnd = offset > behind;
  const way = isFromEnd ? 'ASC' : 'DESC';
  const rows = await db.lists(
    `${read('movement_id', total > FEW ? BY_TIME : nearest)}
     ORDER BY created_at ${way}, movement_id ${way} LIMIT :size OFFSET :skipped`,
    { ...given, size, skipped: isFromEnd ? behind : offset },
  );
  const keys = rows.map(([key]) => key);
  return { total, keys: isFromEnd ? keys.reverse() : keys };
}

/**
 * Products of other companies that an earlier version moved at these locations: hardly ever any. To look for them spares
 * a visit to the product of each movement.
 */
async function findStrangers(companyId: number, locations: number[]) {
  const rows = await db.lists(
    `SELECT product_id FROM products WHERE company_id <> :companyId AND EXISTS (
       SELECT 1 FROM stock_movements AS movements
       WHERE movements.product_id = products.product_id AND movements.location_id IN (:locations))`,
    { companyId, locations },
  );
  return rows.map(([key]) => key);
}
