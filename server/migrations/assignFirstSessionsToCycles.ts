import { db } from '../lib/database.ts';

/**
 * Assigns to each cash cycle the register session that was open at its start, or else the next one. Earlier versions
 * did not store it, so only the times can tell.
 */
export async function assignFirstSessionsToCycles(): Promise<void> {
  const ofTerminal = 'pos_register_sessions AS sessions WHERE sessions.terminal_id = cycles.terminal_id';
  await db.run(
    `UPDATE pos_cash_operational_cycles AS cycles SET first_session_id = COALESCE(
       (SELECT session_id FROM ${ofTerminal} AND opened_at <= cycles.opened_at
          AND COALESCE(sessions.closed_at, cycles.opened_at) >= cycles.opened_at
        ORDER BY opened_at DESC, session_id DESC LIMIT 1),
       (SELECT MIN(session_id) FROM ${ofTerminal} AND opened_at > cycles.opened_at),
       (SELECT MAX(session_id) + 1 FROM ${ofTerminal}), 1)
     WHERE first_session_id IS NULL`,
  );
}
