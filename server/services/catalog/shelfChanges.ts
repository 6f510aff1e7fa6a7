import { db } from '../../lib/database.ts';
import { TooLongError } from '../../lib/errors.ts';
import { readKey, readText } from '../../utils/input.ts';
import { getAllForDropdown } from './productService.ts';

/** Whoever has missed more of the own shelf reads all of it. */
const MOST_CHANGES = 5000;
const MOST_PRODUCTS = 500;
/** So many movements of all shops are looked through in a moment. */
const MOST_MOVEMENTS = 100_000;
/** On MySQL a sale may be stored a moment after one with higher keys. The last changes are told again. */
const LATE = db.dialect === 'mysql' ? 500 : 0;

/** The last movement of stock and the last change of the catalog that a till knows. */
interface Mark {
  movement: number;
  change: number;
}

/**
 * What has happened on the shelf of a location since a till asked last: the keys of the products that may have changed,
 * and those of them that lie there now. Without a mark, or with one that is too old, nothing but the new mark is told.
 */
export async function readShelfChanges(companyId: number, query: Record<string, unknown>) {
  const location_id = readKey(query.location_id) ?? 0;
  // The mark is older than what is read after it: what happens between them is told again next time.
  const newest = await readNewestMark();
  const mark = `${newest.movement}-${newest.change}`;
  const since = readMark(query.since);
  const keys = since && (await findChanged(companyId, location_id, since, newest));
  if (!keys || keys.length > MOST_PRODUCTS) return { mark };
  if (keys.length === 0) return { mark, changed: keys, products: [] };
  try {
    return { mark, changed: keys, products: await getAllForDropdown(companyId, { location_id }, keys) };
  } catch (error) {
    // A second try would ask for the same.
    if (error instanceof TooLongError) return { mark };
    throw error;
  }
}

async function readNewestMark(): Promise<Mark> {
  const [row] = await db.lists(
    `SELECT (SELECT MAX(movement_id) FROM stock_movements), (SELECT MAX(change_id) FROM catalog_changes)`,
  );
  return { movement: Number(row?.[0]), change: Number(row?.[1]) };
}

function readMark(text: unknown): Mark | undefined {
  const [, movement, change] = /^(\d+)-(\d+)$/.exec(readText(text) ?? '') ?? [];
  return movement && change ? { movement: Number(movement), change: Number(change) } : undefined;
}

/** None when there are too many, or when something has changed that many products show: a category or a unit. */
async function findChanged(company_id: number, location_id: number, since: Mark, newest: Mark) {
  const missed = newest.movement - since.movement;
  // A mark from the future belongs to a database that was replaced by an older copy.
  if (missed > MOST_MOVEMENTS || missed < 0 || newest.change < since.change) return;
  const rows = await db.lists(
    `SELECT product_id FROM stock_movements
     WHERE movement_id > :movement - :late AND COALESCE(location_id, 0) = :location_id
     UNION ALL
     SELECT product_id FROM catalog_changes
     WHERE company_id = :company_id AND change_id > :change - :late
       AND (product_id IS NOT NULL OR change_id > :change)
     LIMIT :most`,
    { ...since, late: LATE, location_id, company_id, most: MOST_CHANGES },
  );
  if (rows.length === MOST_CHANGES) return;
  const keys = new Set(rows.map(([key]) => key));
  return keys.has(null) ? undefined : ([...keys] as number[]);
}
