import { db } from '../../lib/database.ts';
import { atLeast, conditionOf, type Fragment } from '../../lib/model/conditions.ts';
import { Location } from '../../model/catalog/location.ts';
import { StockMovement } from '../../model/catalog/stockMovement.ts';
import { businessDay } from '../../utils/businessTime.ts';
import { readNumber } from '../../utils/input.ts';
import { notDeleted } from '../deletedRecords.ts';
import { PLACE, serializeMovementForApi } from './stockMovementService.ts';

const DAY = 86_400_000;
/** A hundred years: what lies further ahead has no date of the usual form. */
const MOST_DAYS = 36_500;
const MOST_LOTS = 2000;
const LONG_AGO = '1900-01-01';

/** The entries whose goods expire within some days, as far as they are still there, the first to expire first. */
export async function listExpiringLots(companyId: number, query: Record<string, unknown>) {
  const { today, until } = readPeriod(query);
  const limit = clamp(readNumber(query.limit) || 500, 1, MOST_LOTS);
  const { sql, values } = await lotsLeft(companyId, until, 'movement_id, created_at');
  const rows = await db.lists(
    `SELECT movement_id ${sql} AND expiration_date >= ?
     ORDER BY expiration_date, created_at DESC, movement_id DESC LIMIT ?`,
    [...values, query.includeExpired === 'false' ? today : LONG_AGO, limit],
  );
  const lots = await StockMovement.findByKeys(
    rows.map(([key]) => key),
    { include: PLACE },
  );
  return lots.map(lot => ({
    ...serializeMovementForApi(lot),
    ...getExpirationStatus(String(lot.expiration_date), today),
  }));
}

/** Of each product the lot that expires first. One that has gone off is said, whatever lies beside it. */
export async function listNextExpiries(companyId: number, query: Record<string, unknown>) {
  const { today, until } = readPeriod(query);
  // The day and the number of a lot, as one text, so that the day brings its number along.
  const lot = "CONCAT(expiration_date, COALESCE(lot_number, '')) AS lot";
  const { sql, values } = await lotsLeft(companyId, until, lot);
  const rows = await db.lists(`SELECT product_id, MIN(lot) ${sql} GROUP BY product_id`, values);
  return rows.map(([product_id, text]) => {
    const expiration_date = String(text).slice(0, 10);
    const lot_number = String(text).slice(10) || null;
    return { product_id, expiration_date, lot_number, ...getExpirationStatus(expiration_date, today) };
  });
}

/**
 * The lots that expire until a day and of which something is left. Nobody notes from which lot goods are taken, but the
 * oldest goes first: a lot is there while its place holds more than those that last longer have brought in. Each column
 * that is asked for is sorted along with all lots.
 */
async function lotsLeft(company_id: number, until: string, columns: string): Promise<Fragment> {
  const places = await Location.findAll({
    where: { company_id, ...notDeleted(Location) },
    columns: ['location_id'],
  });
  const arrived = conditionOf(StockMovement, {
    movement_type: 'IN',
    expiration_date: atLeast(LONG_AGO),
    location_id: places.map(({ location_id }) => location_id),
  });
  const lots = `SELECT product_id, location_id, expiration_date, ${columns},
      SUM(quantity) OVER (
        PARTITION BY product_id, location_id ORDER BY expiration_date DESC, movement_id DESC
        ROWS UNBOUNDED PRECEDING
      ) - quantity AS lasting_longer
    FROM stock_movements WHERE ${arrived.sql}`;
  const onHand = `SELECT inventory.quantity FROM inventory
    WHERE inventory.product_id = lots.product_id AND inventory.location_id = lots.location_id`;
  // What lies on the shelves of a company is in its catalog: nobody can delete it meanwhile. Sums may have noise behind
  // their sixth place.
  return {
    sql: `FROM (${lots}) AS lots WHERE expiration_date <= ? AND (${onHand}) > lasting_longer + 0.0000005`,
    values: [...arrived.values, until],
  };
}

function readPeriod(query: Record<string, unknown>) {
  const today = businessDay();
  const days = clamp(readNumber(query.days) || 30, 0, MOST_DAYS);
  return { today, until: new Date(Date.parse(today) + days * DAY).toISOString().slice(0, 10) };
}

const clamp = (number: number, least: number, most: number) =>
  Math.trunc(Math.min(Math.max(number, least), most));

function getExpirationStatus(date: string, today: string) {
  const days = (Date.parse(date) - Date.parse(today)) / DAY;
  const status = days < 0 ? 'expired' : days <= 7 ? 'critical' : days <= 30 ? 'warning' : 'ok';
  return { status, days_until_expiration: days };
}
