/*
 * Reports which lots in stock expire within a period, either lot by lot or as the earliest expiry
 * of each product. Both reports read the period from the query, put their own columns in front of
 * the SQL from lotsUntilSql, and add a status counted from the current business day. The values of
 * that SQL fill the first placeholders, so further ones must be appended after them.
 */
import { MIN_STOCK } from '../../../shared/packages.ts';
import { db } from '../../lib/database.ts';
import { atMost, conditionOf, type Fragment } from '../../lib/model/conditions.ts';
import { Location } from '../../model/catalog/location.ts';
import { StockLot } from '../../model/catalog/stockLot.ts';
import { StockMovement } from '../../model/catalog/stockMovement.ts';
import { businessDay } from '../../utils/businessTime.ts';
import { readNumber } from '../../utils/input.ts';
import { notDeleted } from '../deletedRecords.ts';
import { SERVED_MOVEMENT, serializeMovementForApi } from './stockMovementService.ts';

const DAY_MS = 86_400_000;
/** A hundred years. Beyond that, dates leave the supported format. */
const MAX_DAYS = 36_500;
const MAX_LOTS = 2000;
const EARLIEST_DATE = '1900-01-01';

/** Lots in stock that expire within some days, earliest first. */
export async function listExpiringLots(companyId: number, query: Record<string, unknown>) {
  const { today, until } = readPeriod(query);
  // A missing limit or 0 becomes 500, -3 becomes 1 and 9999 becomes 2000.
  const limit = clamp(readNumber(query.limit) || 500, 1, MAX_LOTS);
  const { sql, values } = await lotsUntilSql(companyId, until);
  // Only the text 'false' leaves out expired lots; otherwise the lower bound is EARLIEST_DATE. The
  // limit applies to keys, before whole records are loaded.
  const rows = await db.selectArrays(
    `SELECT movement_id ${sql} AND expiration_date >= ?
     ORDER BY expiration_date, movement_id DESC LIMIT ?`,
    [...values, query.includeExpired === 'false' ? today : EARLIEST_DATE, limit],
  );
  const lots = await StockMovement.findByKeys(
    rows.map(([key]) => key),
    SERVED_MOVEMENT,
  );
  return lots.map(lot => ({
    ...serializeMovementForApi(lot),
    ...getExpirationStatus(String(lot.expiration_date), today),
  }));
}

/** The lot of each product that expires first, including expired ones. */
export async function listNextExpiries(companyId: number, query: Record<string, unknown>) {
  const { today, until } = readPeriod(query);
  const { sql, values } = await lotsUntilSql(companyId, until);
  // Date and lot number in one text, so that MIN() returns the number of the earliest lot.
  const rows = await db.selectArrays(
    `SELECT product_id, MIN(CONCAT(expiration_date, COALESCE(lot_number, ''))) ${sql} GROUP BY product_id`,
    values,
  );
  return rows.map(([product_id, text]) => {
    // The date fills the first ten characters: '2025-03-01A7' gives '2025-03-01' and 'A7'. Nothing
    // after the date means no lot number, and such a lot sorts first among those of the same day.
    const expiration_date = String(text).slice(0, 10);
    const lot_number = String(text).slice(10) || null;
    return { product_id, expiration_date, lot_number, ...getExpirationStatus(expiration_date, today) };
  });
}

/** SQL for the lots in stock that expire up to a day. */
async function lotsUntilSql(company_id: number, until: string): Promise<Fragment> {
  const places = await Location.findAll({
    where: { company_id, ...notDeleted(Location) },
    columns: ['location_id'],
  });
  const location_id = places.map(place => place.location_id);
  const { sql, values } = conditionOf(StockLot, { location_id, expiration_date: atMost(until) });
  // The text ends inside the WHERE clause, so callers can append AND or GROUP BY. With a stock of
  // 10 and a later_quantity of 10 nothing remains, and the lot is left out.
  return {
    sql: `FROM delivered_lots JOIN inventory USING (location_id, product_id)
      WHERE ${sql} AND inventory.quantity - later_quantity >= ${MIN_STOCK}`,
    values,
  };
}

function readPeriod(query: Record<string, unknown>) {
  const today = businessDay();
  // Missing days become 30, -5 becomes 0 and 50000 becomes 36500.
  const days = clamp(readNumber(query.days) || 30, 0, MAX_DAYS);
  // A plain date is parsed as midnight UTC and written back in UTC, so no time zone shifts the
  // day: 2025-01-30 plus 30 days is 2025-03-01.
  return { today, until: new Date(Date.parse(today) + days * DAY_MS).toISOString().slice(0, 10) };
}

const clamp = (number: number, least: number, most: number) =>
  Math.trunc(Math.min(Math.max(number, least), most));

/**
 * A lot that expires today has 0 days left and is critical, as is one with 7. From 8 to 30 days it
 * is a warning, and from 31 it is ok.
 */
function getExpirationStatus(date: string, today: string) {
  const days = (Date.parse(date) - Date.parse(today)) / DAY_MS;
  const status = days < 0 ? 'expired' : days <= 7 ? 'critical' : days <= 30 ? 'warning' : 'ok';
  return { status, days_until_expiration: days };
}
