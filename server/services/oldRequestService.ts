import { setTimeout as pause } from 'node:timers/promises';
import { db } from '../lib/database.ts';
import { stamp } from '../lib/model/values.ts';

const HOUR = 3_600_000;
const DAY = 24 * HOUR;
const DAYS_KEPT = 30;

/** How much is looked at in one go: rows, and bytes of answers. Between two goes others get their turn at the database. */
const MOST_ROWS = 1000;
const MOST_BYTES = 1_000_000;

/** Answers that nobody asks for any more, and the digests of earlier versions, from which passwords could be guessed. */
const CAN_GO = '(LENGTH(body_digest) = 64 OR (answer IS NOT NULL AND created_at < :old))';

/** From the start of the server on, once a day. A database that was away is asked again sooner. */
export async function keepForgetting(): Promise<never> {
  for (;;) {
    const rest = await forgetOldRequests().then(
      () => DAY,
      error => {
        console.error('Old requests could not be forgotten:', error);
        return HOUR;
      },
    );
    await pause(rest, undefined, { ref: false });
  }
}

/**
 * The ids stay for good, because a till may ask after a year in a drawer, and its clock tells nobody how old a request
 * is. The answers take the room, and by then the books tell what was stored.
 */
export async function forgetOldRequests(): Promise<void> {
  const old = stamp(db.dialect, new Date(Date.now() - DAYS_KEPT * DAY));
  const [row] = await db.lists('SELECT MAX(completed_request_id) FROM completed_requests');
  for (let after = 0; after < Number(row?.[0]); ) after = await forgetSome(after, old);
}

/** Gives the last request that it is done with. */
async function forgetSome(after: number, old: string): Promise<number> {
  const end = after + MOST_ROWS;
  const rows = await db.aside(() => db.lists(FIND, { after, end, old }));
  if (rows.length === 0) return end;
  let last = after;
  let bytes = 0;
  for (const [key, size] of rows) {
    bytes += Number(size);
    if (bytes > MOST_BYTES && last > after) break;
    last = Number(key);
  }
  // What a power cut takes back of it is forgotten by the next run.
  await db.transaction(() => db.run(FORGET, { after, end: last, old }), { isRepairable: true });
  return last;
}

const FOUND = `WHERE completed_request_id > :after AND completed_request_id <= :end AND ${CAN_GO}`;

const FIND = `SELECT completed_request_id, COALESCE(OCTET_LENGTH(answer), 0) FROM completed_requests
  ${FOUND} ORDER BY completed_request_id`;

const FORGET = `UPDATE completed_requests SET
    body_digest = CASE WHEN LENGTH(body_digest) = 64 THEN '' ELSE body_digest END,
    answer = CASE WHEN created_at < :old THEN NULL ELSE answer END ${FOUND}`;
