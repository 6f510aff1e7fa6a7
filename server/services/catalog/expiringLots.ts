import { db } from '../../lib/database.ts';
import { atLeast, atMost, conditionOf } from '../../lib/model/conditions.ts';
import { productsOf } from '../../model/catalog/product.ts';
import { StockMovement } from '../../model/catalog/stockMovement.ts';
import { businessDay } from '../../utils/businessTime.ts';
import { readNumber } from '../../utils/input.ts';
import { PLACE, serializeMovementForApi } from './stockMovementService.ts';

const DAY = 86_400_000;
/** A hundred years: what lies further ahead has no date of the usual form. */
const MOST_DAYS = 36_500;
const MOST_LOTS = 2000;

/**
 * The entries whose goods expire within some days, the first to expire first. They show what came in; nobody
 * knows from which lot the goods went out.
 */
export async function listExpiringLots(companyId: number, query: Record<string, unknown>) {
  const days = clamp(readNumber(query.days) || 30, 0, MOST_DAYS);
  const limit = clamp(readNumber(query.limit) || 500, 1, MOST_LOTS);
  const today = businessDay();
  const lots = await StockMovement.findAll({
    where: arrivals(companyId, query.includeExpired === 'false' ? today : LONG_AGO, dayAfter(today, days)),
    include: PLACE,
    order: { expiration_date: 'asc', created_at: 'desc', movement_id: 'desc' },
    limit,
  });
  return lots.map(lot => ({
    ...serializeMovementForApi(lot),
    ...getExpirationStatus(String(lot.expiration_date), today),
  }));
}

const LONG_AGO = '1900-01-01';
const dayAfter = (day: string, days: number) =>
  new Date(Date.parse(day) + days * DAY).toISOString().slice(0, 10);

/** Entries whose goods expire in a period. */
const arrivals = (companyId: number, from: string, to: string) => ({
  movement_type: 'IN' as const,
  and: [{ expiration_date: atLeast(from) }, { expiration_date: atMost(to) }],
  'product.and': [productsOf(companyId)],
  'location.deleted_at': null,
});

/** Nobody knows which lot the goods left from, but where none are left, none can go off. */
const IS_THERE = `EXISTS (
  SELECT 1 FROM inventory
  WHERE inventory.product_id = stock_movements.product_id AND inventory.location_id = stock_movements.location_id
    AND inventory.quantity > 0
)`;

/**
 * Of what may still be there, the lot of each product that expires next, or else the last one that has expired: what went
 * off last year hides nothing that goes off tomorrow.
 */
export async function listNextExpiries(companyId: number, query: Record<string, unknown>) {
  const today = businessDay();
  const days = clamp(readNumber(query.days) || 30, 0, MOST_DAYS);
  const { sql, values } = conditionOf(StockMovement, arrivals(companyId, LONG_AGO, dayAfter(today, days)));
  // The day and the number of a lot, as one text, so that the first day brings its number along.
  const lot = "CONCAT(expiration_date, COALESCE(lot_number, ''))";
  const rows = await db.lists(
    `SELECT product_id, COALESCE(MIN(CASE WHEN expiration_date >= ? THEN ${lot} END), MAX(${lot}))
     FROM stock_movements WHERE ${sql} AND ${IS_THERE} GROUP BY product_id`,
    [today, ...values],
  );
  return rows.map(([product_id, text]) => {
    const expiration_date = String(text).slice(0, 10);
    const lot_number = String(text).slice(10) || null;
    return { product_id, expiration_date, lot_number, ...getExpirationStatus(expiration_date, today) };
  });
}

const clamp = (number: number, least: number, most: number) =>
  Math.trunc(Math.min(Math.max(number, least), most));

function getExpirationStatus(date: string, today: string) {
  const days = (Date.parse(date) - Date.parse(today)) / DAY;
  const status = days < 0 ? 'expired' : days <= 7 ? 'critical' : days <= 30 ? 'warning' : 'ok';
  return { status, days_until_expiration: days };
}
