import type { Request } from 'express';
import { type Failing, HttpError } from '../../lib/errors.ts';
import { hasPermission } from '../../services/access/permissionService.ts';
import { changeStaffAccess, listStaffAccess } from '../../services/terminals/staffAccessService.ts';
import {
  ensureTerminalAccess,
  type GrantKind,
  getAccessActions,
  listTerminalGrants,
  replaceTerminalGrants,
} from '../../services/terminals/terminalAccessService.ts';
import { readKey } from '../../utils/input.ts';
import { handler, sellerOf } from '../answer.ts';

interface Texts extends Failing {
  /** Answers when the work has succeeded. */
  done: string;
}

const answerWith = (texts: Texts, work: (request: Request) => Promise<unknown>) =>
  handler(texts, async request => ({ message: texts.done, data: await work(request) }));

const REFUSALS = {
  read: 'No tienes permiso para consultar usuarios',
  update: 'No tienes permiso para administrar usuarios',
};

/** The terminal that the request names, within the user's reach. Its grants are for those who manage users. */
async function requireTerminal(request: Request, given: unknown, right?: keyof typeof REFUSALS) {
  const terminal = readKey(given);
  if (!terminal) throw new HttpError(400, 'terminal_id es obligatorio');
  if (right && !(await hasPermission(request.user, 'users', right))) {
    throw new HttpError(403, REFUSALS[right]);
  }
  const user = sellerOf(request);
  await ensureTerminalAccess(user, terminal);
  return { terminal, user };
}

const current = (kind: GrantKind, texts: Texts) =>
  answerWith(texts, async request => {
    const { terminal, user } = await requireTerminal(request, request.query.terminal_id);
    return { terminal_id: terminal, actions: await getAccessActions(user, kind, terminal) };
  });

const LISTING: Record<GrantKind, Texts> = {
  posTerminal: {
    log: 'listPosTerminalAccessGrants error:',
    done: 'Permisos específicos de terminal consultados correctamente',
    message: 'No fue posible consultar permisos específicos de terminal',
  },
  operationalCashTerminal: {
    log: 'listOperationalCashAccessGrants error:',
    done: 'Permisos específicos consultados correctamente',
    message: 'No fue posible consultar permisos específicos',
  },
};

const UPDATING: Record<GrantKind, Texts> = {
  posTerminal: {
    log: 'updatePosTerminalAccessGrants error:',
    done: 'Permisos específicos de terminal actualizados correctamente',
    message: 'No fue posible actualizar permisos específicos de terminal',
  },
  operationalCashTerminal: {
    log: 'updateOperationalCashAccessGrants error:',
    done: 'Permisos específicos actualizados correctamente',
    message: 'No fue posible actualizar permisos específicos',
  },
};

/** What everybody may do at a terminal: as it is stored, or as it works out. */
const list = (kind: GrantKind, read: typeof listTerminalGrants | typeof listStaffAccess) =>
  answerWith(LISTING[kind], async request => {
    const { terminal, user } = await requireTerminal(request, request.query.terminal_id, 'read');
    return read(kind, terminal, user);
  });

const update = (kind: GrantKind, write: typeof replaceTerminalGrants | typeof changeStaffAccess) =>
  answerWith(UPDATING[kind], async request => {
    const { terminal, user } = await requireTerminal(request, request.body.terminal_id, 'update');
    const { grants, changes } = request.body;
    return write(kind, { terminal, grants, changes }, user);
  });

export const TerminalAccessController = {
  getCurrentPosTerminalAccess: current('posTerminal', {
    log: 'getCurrentPosTerminalAccess error:',
    done: 'Permisos de terminal consultados correctamente',
    message: 'No fue posible consultar permisos de terminal',
  }),
  listPosTerminalAccessGrants: list('posTerminal', listTerminalGrants),
  updatePosTerminalAccessGrants: update('posTerminal', replaceTerminalGrants),
  listPosTerminalStaff: list('posTerminal', listStaffAccess),
  changePosTerminalStaff: update('posTerminal', changeStaffAccess),
  getCurrentOperationalCashAccess: current('operationalCashTerminal', {
    log: 'getCurrentOperationalCashAccess error:',
    done: 'Permisos efectivos consultados correctamente',
    message: 'No fue posible consultar permisos efectivos',
  }),
  listOperationalCashAccessGrants: list('operationalCashTerminal', listTerminalGrants),
  updateOperationalCashAccessGrants: update('operationalCashTerminal', replaceTerminalGrants),
  listOperationalCashStaff: list('operationalCashTerminal', listStaffAccess),
  changeOperationalCashStaff: update('operationalCashTerminal', changeStaffAccess),
};
