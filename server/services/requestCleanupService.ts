import { setTimeout as pause } from 'node:timers/promises';
import { db } from '../lib/database.ts';
import { formatTimestamp } from '../lib/model/values.ts';

const HOUR_MS = 3_600_000;
const DAY_MS = 24 * HOUR_MS;
const RETENTION_DAYS = 30;

/** Batch limits, in rows and bytes of stored responses. Other requests can use the database between batches. */
const MAX_BATCH_ROWS = 1000;
const MAX_BATCH_BYTES = 1_000_000;

/**
 * Rows to clear: those with expired responses, and those with digests of earlier versions, from which passwords could
 * be guessed.
 */
const isExpiredSql = '(LENGTH(body_digest) = 64 OR (answer IS NOT NULL AND created_at < :old))';

/** Runs the cleanup at the start of the server and then daily, or after an hour if it fails. */
export async function runRequestCleanup(): Promise<never> {
  for (;;) {
    const delay = await cleanUpOldRequests().then(
      () => DAY_MS,
      error => {
        console.error('Old requests could not be forgotten:', error);
        return HOUR_MS;
      },
    );
    await pause(delay, undefined, { ref: false });
  }
}

/**
 * Clears expired responses to save space. The ids are kept for good, because a client may repeat a request even after a
 * year, and its clock cannot be trusted for the age of the request.
 */
export async function cleanUpOldRequests(): Promise<void> {
  const old = formatTimestamp(db.dialect, new Date(Date.now() - RETENTION_DAYS * DAY_MS));
  const [row] = await db.selectArrays('SELECT MAX(completed_request_id) FROM completed_requests');
  for (let after = 0; after < Number(row?.[0]); ) after = await clearBatch(after, old);
}

/** Clears a batch and returns the last key that it covers. */
async function clearBatch(after: number, old: string): Promise<number> {
  const end = after + MAX_BATCH_ROWS;
  const rows = await db.queueReads(() => db.selectArrays(findExpiredSql, { after, end, old }));
  if (rows.length === 0) return end;
  let last = after;
  let bytes = 0;
  for (const [key, size] of rows) {
    bytes += Number(size);
    if (bytes > MAX_BATCH_BYTES && last > after) break;
    last = Number(key);
  }
  // Commits without waiting for the disk: if a power failure reverts the update, the next run repeats it.
  await db.transaction(() => db.run(clearExpiredSql, { after, end: last, old }), { isRepairable: true });
  return last;
}

const expiredRowsSql = `WHERE completed_request_id > :after AND completed_request_id <= :end AND ${isExpiredSql}`;

const findExpiredSql = `SELECT completed_request_id, COALESCE(OCTET_LENGTH(answer), 0) FROM completed_requests
  ${expiredRowsSql} ORDER BY completed_request_id`;

const clearExpiredSql = `UPDATE completed_requests SET
    body_digest = CASE WHEN LENGTH(body_digest) = 64 THEN '' ELSE body_digest END,
    answer = CASE WHEN created_at < :old THEN NULL ELSE answer END ${expiredRowsSql}`;
