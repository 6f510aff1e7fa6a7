/*
 * Builds its answer in memory from three queries: the terminals visible to the user, their open
 * sessions, and the payment methods of those sessions. Each query is limited by the keys that the
 * one before it found, so they cannot run in parallel. The result follows the terminal query and
 * keeps its order by name.
 */
import { RegisterSession } from '../../model/cash/registerSession.ts';
import { RegisterSessionMethod } from '../../model/cash/registerSessionMethod.ts';
import { PosTerminal } from '../../model/sales/posTerminal.ts';
import { type TerminalUser, visibleTerminals } from '../sales/terminalVisibility.ts';

/** Where the user can take money now: the terminals with an open register, each with the methods that it takes. */
export async function listOpenRegisters(user: TerminalUser, companyId: number) {
  const terminals = await PosTerminal.findAll({
    where: await visibleTerminals(user, companyId),
    columns: ['terminal_id', 'terminal_name'],
    order: { terminal_name: 'asc', terminal_id: 'asc' },
  });
  // The ascending order decides which session counts: a later entry replaces an earlier one in the
  // map below. If sessions 5 and 8 are open at one terminal and 8 was opened later, 8 stays.
  const sessions = await RegisterSession.findAll({
    where: { company_id: companyId, status: 'OPEN', terminal_id: terminals.map(each => each.terminal_id) },
    columns: ['session_id', 'terminal_id'],
    order: { opened_at: 'asc', session_id: 'asc' },
  });
  const held = await RegisterSessionMethod.findAll({
    where: { session_id: sessions.map(({ session_id }) => session_id) },
    columns: ['session_id', 'payment_method_id'],
    include: { paymentMethod: { columns: ['name', 'type'] } },
    order: { session_method_id: 'asc' },
  });
  // Money goes into the session that was opened last.
  const open = new Map(sessions.map(({ terminal_id, session_id }) => [terminal_id, session_id]));
  // Terminals without an open session drop out, while one whose session has no methods stays with
  // an empty list.
  return terminals
    .filter(({ terminal_id }) => open.has(terminal_id))
    .map(({ terminal_id, terminal_name }) => ({
      terminal_id,
      terminal_name,
      methods: held
        .filter(({ session_id }) => session_id === open.get(terminal_id))
        .map(({ payment_method_id, paymentMethod }) => ({
          payment_method_id,
          payment_method_name: paymentMethod?.name ?? '',
          payment_method_type: paymentMethod?.type ?? null,
        })),
    }));
}
