import { RegisterSession } from '../../model/cash/registerSession.ts';
import { PosTerminal } from '../../model/sales/posTerminal.ts';
import { readKey } from '../../utils/input.ts';
import type { RequestUser } from '../access/requestUser.ts';
import { findTerminalNames } from './terminalNames.ts';
import { visibleTerminalsCondition } from './terminalVisibility.ts';

/** The open session of a terminal. With `lock`, no other request closes it before the transaction ends. */
export function getOpenSessionForTerminal(terminalId: unknown, companyId: number, { lock = false } = {}) {
  return RegisterSession.findOne({
    where: { terminal_id: readKey(terminalId) ?? 0, company_id: companyId, status: 'OPEN' },
    order: { opened_at: 'desc', session_id: 'desc' },
    lock,
  });
}

/** Terminals with an open register that the user has access to, each with the payment methods that it accepts. */
export async function listOpenRegisters(user: RequestUser) {
  const terminals = await PosTerminal.findAll({
    where: await visibleTerminalsCondition(user),
    columns: ['terminal_id'],
    order: { terminal_name: 'asc', terminal_id: 'asc' },
  });
  const sessions = await RegisterSession.findAll({
    where: {
      company_id: user.company_id,
      status: 'OPEN',
      terminal_id: terminals.map(each => each.terminal_id),
    },
    columns: ['terminal_id'],
    include: {
      methods: {
        columns: ['payment_method_id'],
        include: { paymentMethod: { columns: ['name', 'type'] } },
        order: { session_method_id: 'asc' },
      },
    },
    order: { opened_at: 'asc', session_id: 'asc' },
  });
  // If a terminal has several open sessions, the latest one takes the payments, and is the one that stays in the map.
  const open = new Map(sessions.map(({ terminal_id, methods }) => [terminal_id, methods]));
  const names = await findTerminalNames(user.company_id, [...open.keys()]);
  return terminals.flatMap(({ terminal_id }) => {
    const methods = open.get(terminal_id)?.map(({ payment_method_id, paymentMethod }) => ({
      payment_method_id,
      payment_method_name: paymentMethod?.name ?? '',
      payment_method_type: paymentMethod?.type ?? null,
    }));
    return methods ? { terminal_id, terminal_name: names.get(terminal_id) ?? '', methods } : [];
  });
}
