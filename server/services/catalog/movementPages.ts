import { db } from '../../lib/database.ts';
import type { Page } from '../../utils/pagination.ts';
import { findLocationKeys } from './stockService.ts';

/** What the journal can be narrowed by, as its columns hold it. */
export interface MovementFilters {
  product_id?: number;
  location_id?: number;
  movement_type?: string;
  reference_type?: string;
}

/**
 * So many movements are sorted in a moment. Of more, the wanted ones soon turn up among all movements in the order of
 * time. The database could not know which is quicker; COALESCE keeps it from its own choice of an index.
 */
const FEW = 100_000;

/** The keys of a page of a company's movements, the newest first, and how many there are in all. */
export async function findMovementPage(companyId: number, filters: MovementFilters, { page, limit }: Page) {
  const locations = await findLocationKeys(companyId);
  const given = { ...filters, companyId, locations };
  const total = await countMovements(given, filters);
  const offset = (page - 1) * limit;
  const size = Math.min(limit, total - offset);
  if (size <= 0) return { total, keys: [] };

  // Nobody waits for the last page: the nearer end of the journal is read.
  const behind = total - offset - size;
  const isFromEnd = offset > behind;
  const way = isFromEnd ? 'ASC' : 'DESC';
  const isLong = total > FEW;
  const rows = await db.lists(
    `SELECT movements.movement_id FROM ${isLong ? inTime(filters) : byProduct(filters)}
     ORDER BY ${isLong ? 'movements.created_at' : "COALESCE(movements.created_at, '')"} ${way},
       movements.movement_id ${way} LIMIT :size OFFSET :skipped`,
    { ...given, size, skipped: isFromEnd ? behind : offset },
  );
  const keys = rows.map(([key]) => key);
  return { total, keys: isFromEnd ? keys.reverse() : keys };
}

async function countMovements(given: object, filters: MovementFilters): Promise<number> {
  const [row] = await db.lists(`SELECT COUNT(*) FROM ${byProduct(filters)}`, { ...given });
  return Number(row?.[0]);
}

/** Through the products of the company: an index answers, without a visit to each movement. */
const byProduct = (filters: MovementFilters) => `products CROSS JOIN stock_movements AS movements
  WHERE products.company_id = :companyId AND movements.product_id = products.product_id
    AND movements.location_id IN (:locations) ${narrowedBy(filters, column => column)}`;

/** As the index of times has them. */
const inTime = (filters: MovementFilters) => `stock_movements AS movements
  WHERE COALESCE(movements.location_id, 0) IN (:locations)
    AND (SELECT company_id FROM products WHERE products.product_id = movements.product_id) = :companyId
    ${narrowedBy(filters, column => `COALESCE(${column}, '')`)}`;

const narrowedBy = (filters: MovementFilters, read: (column: string) => string) =>
  Object.keys(filters)
    .map(name => `AND ${read(`movements.${name}`)} = :${name}`)
    .join(' ');
