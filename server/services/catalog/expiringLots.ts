import { MIN_STOCK } from '../../../shared/packages.ts';
import { db } from '../../lib/database.ts';
import { atLeast, conditionOf, type Fragment } from '../../lib/model/conditions.ts';
import { Location } from '../../model/catalog/location.ts';
import { EXPIRY_INDEX, PRODUCT_INDEX, StockMovement } from '../../model/catalog/stockMovement.ts';
import { businessDay } from '../../utils/businessTime.ts';
import { readNumber } from '../../utils/input.ts';
import { notDeleted } from '../deletedRecords.ts';
import { serializeMovementForApi, WITH_PRODUCT_AND_LOCATION } from './stockMovementService.ts';

const DAY_MS = 86_400_000;
/** A hundred years. Beyond that, dates leave the supported format. */
const MAX_DAYS = 36_500;
const MAX_LOTS = 2000;
const EARLIEST_DATE = '1900-01-01';

/** Lots in stock that expire within some days, earliest first. */
export async function listExpiringLots(companyId: number, query: Record<string, unknown>) {
  const { today, until } = readPeriod(query);
  const limit = clamp(readNumber(query.limit) || 500, 1, MAX_LOTS);
  const { sql, values } = await remainingLotsSql(companyId, until, 'created_at');
  const rows = await db.selectArrays(
    `SELECT movement_id ${sql} AND expiration_date >= ?
     ORDER BY expiration_date, created_at DESC, movement_id DESC LIMIT ?`,
    [...values, query.includeExpired === 'false' ? today : EARLIEST_DATE, limit],
  );
  const lots = await StockMovement.findByKeys(
    rows.map(([key]) => key),
    { include: WITH_PRODUCT_AND_LOCATION },
  );
  return lots.map(lot => ({
    ...serializeMovementForApi(lot),
    ...getExpirationStatus(String(lot.expiration_date), today),
  }));
}

/** The lot of each product that expires first, including expired ones. */
export async function listNextExpiries(companyId: number, query: Record<string, unknown>) {
  const { today, until } = readPeriod(query);
  // Date and lot number in one text, so that MIN() returns the number of the earliest lot.
  const lot = "CONCAT(expiration_date, COALESCE(lot_number, '')) AS lot";
  const { sql, values } = await remainingLotsSql(companyId, until, lot);
  const rows = await db.selectArrays(
    `SELECT lots.product_id, MIN(lot) ${sql} GROUP BY lots.product_id`,
    values,
  );
  return rows.map(([product_id, text]) => {
    const expiration_date = String(text).slice(0, 10);
    const lot_number = String(text).slice(10) || null;
    return { product_id, expiration_date, lot_number, ...getExpirationStatus(expiration_date, today) };
  });
}

/**
 * SQL for lots in stock that expire up to a day. Sales do not record lots, so the oldest is assumed to be sold first: a
 * lot is in stock if the location holds more than what lasts longer. These are the lots that expire later, and all goods
 * without a date that came after the lot. Request few columns, because all lots are sorted with them.
 */
async function remainingLotsSql(company_id: number, until: string, columns: string): Promise<Fragment> {
  const places = await Location.findAll({
    where: { company_id, ...notDeleted(Location) },
    columns: ['location_id'],
  });
  const arrived = conditionOf(StockMovement, {
    movement_type: 'IN',
    expiration_date: atLeast(EARLIEST_DATE),
    location_id: places.map(({ location_id }) => location_id),
  });
  const lots = `SELECT product_id, location_id, movement_id, expiration_date, ${columns},
      COALESCE(SUM(quantity) OVER (
        PARTITION BY location_id, product_id ORDER BY expiration_date DESC, movement_id DESC
        ROWS BETWEEN UNBOUNDED PRECEDING AND 1 PRECEDING
      ), 0) AS expiring_later
    FROM stock_movements ${db.sql.byIndex(EXPIRY_INDEX)} WHERE ${arrived.sql}`;
  // Returned goods were there before their sale, so they do not last longer than the lot.
  const undated = `SELECT SUM(quantity) FROM stock_movements AS entries ${db.sql.byIndex(PRODUCT_INDEX)}
    WHERE entries.product_id = lots.product_id AND entries.location_id = lots.location_id
      AND movement_type = 'IN' AND reference_type <> 'POS_RETURN' AND entries.movement_id > lots.movement_id
      AND entries.expiration_date IS NULL`;
  // The first comparison excludes most lots of the past, so that few need the sum of the second. Deleted products need no
  // check, because products in stock cannot be deleted.
  return {
    sql: `FROM (${lots}) AS lots ${db.sql.thenJoin} inventory
        ON inventory.product_id = lots.product_id AND inventory.location_id = lots.location_id
      WHERE expiration_date <= ? AND inventory.quantity - expiring_later >= ?
        AND inventory.quantity - expiring_later - COALESCE((${undated}), 0) >= ?`,
    values: [...arrived.values, until, MIN_STOCK, MIN_STOCK],
  };
}

function readPeriod(query: Record<string, unknown>) {
  const today = businessDay();
  const days = clamp(readNumber(query.days) || 30, 0, MAX_DAYS);
  return { today, until: new Date(Date.parse(today) + days * DAY_MS).toISOString().slice(0, 10) };
}

const clamp = (number: number, least: number, most: number) =>
  Math.trunc(Math.min(Math.max(number, least), most));

function getExpirationStatus(date: string, today: string) {
  const days = (Date.parse(date) - Date.parse(today)) / DAY_MS;
  const status = days < 0 ? 'expired' : days <= 7 ? 'critical' : days <= 30 ? 'warning' : 'ok';
  return { status, days_until_expiration: days };
}
