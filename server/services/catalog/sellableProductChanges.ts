import { db } from '../../lib/database.ts';
import { TooLongError } from '../../lib/errors.ts';
import { readKey, readText } from '../../utils/input.ts';
import { getAllForDropdown } from './productService.ts';

/** With more changes, the client reads the whole list again. */
const MAX_CHANGES = 5000;
const MAX_PRODUCTS = 500;
/** Limits the scan, which includes the movements of all companies. */
const MAX_MOVEMENTS = 100_000;
/** On MySQL, transactions commit out of order, so the last changes are sent again. */
const KEY_OVERLAP = db.dialect === 'mysql' ? 500 : 0;

/** Sync position of a client: keys of the last stock movement and catalog change that it knows. */
interface Mark {
  movement: number;
  change: number;
}

/**
 * Delta sync of the products for sale at a location: keys of the products that may have changed since `since`, and the
 * current data of those in stock. Without a position, or with an old one, only the new position is returned, and the
 * client reads the whole list.
 */
export async function readSellableProductChanges(companyId: number, query: Record<string, unknown>) {
  const location_id = readKey(query.location_id) ?? 0;
  // The new position is read before the changes: one made in between is sent again next time instead of being lost.
  const newest = await readNewestMark();
  const mark = `${newest.movement}-${newest.change}`;
  const since = readMark(query.since);
  const keys = since && (await findChanged(companyId, location_id, since, newest));
  if (!keys || keys.length > MAX_PRODUCTS) return { mark };
  if (keys.length === 0) return { mark, changed: keys, products: [] };
  try {
    return { mark, changed: keys, products: await getAllForDropdown(companyId, { location_id }, keys) };
  } catch (error) {
    // Repeating the request would fail again, so the client reads the whole list.
    if (error instanceof TooLongError) return { mark };
    throw error;
  }
}

async function readNewestMark(): Promise<Mark> {
  const [row] = await db.selectArrays(
    `SELECT (SELECT MAX(movement_id) FROM stock_movements), (SELECT MAX(change_id) FROM catalog_changes)`,
  );
  return { movement: Number(row?.[0]), change: Number(row?.[1]) };
}

function readMark(text: unknown): Mark | undefined {
  const [, movement, change] = /^(\d+)-(\d+)$/.exec(readText(text) ?? '') ?? [];
  return movement && change ? { movement: Number(movement), change: Number(change) } : undefined;
}

/**
 * Keys of changed products; undefined if there are too many, or after a change that affects many products, such as that
 * of a category or unit.
 */
async function findChanged(company_id: number, location_id: number, since: Mark, newest: Mark) {
  const missed = newest.movement - since.movement;
  // A position ahead of the database means that the database was restored from a backup.
  if (missed > MAX_MOVEMENTS || missed < 0 || newest.change < since.change) return;
  const rows = await db.selectArrays(
    `SELECT product_id FROM stock_movements
     WHERE movement_id > :movement - :late AND COALESCE(location_id, 0) = :location_id
     UNION ALL
     SELECT product_id FROM catalog_changes
     WHERE company_id = :company_id AND change_id > :change - :late
       AND (product_id IS NOT NULL OR change_id > :change)
     LIMIT :most`,
    { ...since, late: KEY_OVERLAP, location_id, company_id, most: MAX_CHANGES },
  );
  if (rows.length === MAX_CHANGES) return;
  const keys = new Set(rows.map(([key]) => key));
  return keys.has(null) ? undefined : ([...keys] as number[]);
}
