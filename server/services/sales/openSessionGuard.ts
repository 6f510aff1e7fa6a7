/*
 * Refuses an action on a terminal or payment method while an open register session depends on it.
 * Both checks extend the same query for open sessions, fetch at most one row and pass it to
 * refuseFor, which throws a conflict error that names the session to close.
 */
import { db } from '../../lib/database.ts';
import { HttpError } from '../../lib/errors.ts';

interface OpenSession {
  session_id: number;
  terminal_id: number;
  terminal_name: string | null;
}

/**
 * The left join keeps sessions whose terminal row is missing, so they still block the action, just
 * without a name.
 */
const OPEN_SESSIONS = `SELECT sessions.session_id, sessions.terminal_id, terminals.terminal_name
  FROM pos_register_sessions AS sessions
  LEFT JOIN pos_terminals AS terminals ON terminals.terminal_id = sessions.terminal_id
  WHERE sessions.status = 'OPEN'`;
/**
 * One session is enough to refuse. The key decides between sessions opened at the same time.
 */
const LATEST_FIRST = 'ORDER BY sessions.opened_at DESC, sessions.session_id DESC LIMIT 1';

/** While a register is open, its terminal stays as it is. */
export async function assertNoOpenSessionForTerminal(terminalId: number, action: string): Promise<void> {
  const sql = `${OPEN_SESSIONS} AND sessions.terminal_id = ? ${LATEST_FIRST}`;
  refuseFor(await db.select<OpenSession>(sql, [terminalId]), action);
}

/** A method counts as used where the terminal lists it today, or where the session was opened with it. */
export async function assertPaymentMethodNotUsedByOpenSession(
  methodId: number,
  companyId: number,
  action: string,
): Promise<void> {
  // The parentheses around both EXISTS conditions keep the OR within the open sessions of this
  // company.
  const sessions = await db.select<OpenSession>(
    `${OPEN_SESSIONS} AND sessions.company_id = :companyId AND (
       EXISTS (SELECT 1 FROM pos_registers AS registers
         WHERE registers.terminal_id = sessions.terminal_id AND registers.payment_method_id = :methodId)
       OR EXISTS (SELECT 1 FROM pos_register_session_methods AS methods
         WHERE methods.session_id = sessions.session_id AND methods.payment_method_id = :methodId))
     ${LATEST_FIRST}`,
    { companyId, methodId },
  );
  refuseFor(sessions, action);
}

/**
 * An empty result leaves session undefined, and the action may go on.
 */
function refuseFor([session]: OpenSession[], action: string) {
  if (!session) return;
  const { session_id, terminal_id, terminal_name } = session;
  const name = terminal_name ? ` (${terminal_name})` : '';
  throw new HttpError(
    409,
    `No se puede ${action} porque la terminal ${terminal_id}${name} tiene una caja abierta. ` +
      `Cierra la sesión de caja ${session_id} antes de continuar.`,
  );
}
