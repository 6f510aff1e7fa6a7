import type { Request } from 'express';
import { HttpError } from '../../lib/errors.ts';
import { hasPermission } from '../../services/access/permissionService.ts';
import { changeStaffAccess, listStaffAccess } from '../../services/cash/staffAccessService.ts';
import {
  ensureTerminalAccess,
  type GrantKind,
  getAccessActions,
  listTerminalGrants,
  replaceTerminalGrants,
} from '../../services/cash/terminalAccessService.ts';
import { readKey } from '../../utils/input.ts';
import { answer, requireCompany } from '../answer.ts';

interface Texts {
  log: string;
  done: string;
  failed: string;
}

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
  const companyId = requireCompany(request);
  await ensureTerminalAccess(request, terminal, companyId);
  return { terminal, companyId };
}

const current = (kind: GrantKind, { log, done, failed }: Texts) =>
  answer(
    async request => {
      const { terminal, companyId } = await requireTerminal(request, request.query.terminal_id);
      const actions = await getAccessActions(request, kind, terminal, companyId);
      return { message: done, data: { terminal_id: terminal, actions } };
    },
    { log, message: failed },
  );

const LISTING: Record<GrantKind, Texts> = {
  posTerminal: {
    log: 'listPosTerminalAccessGrants error:',
    done: 'Permisos específicos de terminal consultados correctamente',
    failed: 'No fue posible consultar permisos específicos de terminal',
  },
  operationalCashTerminal: {
    log: 'listOperationalCashAccessGrants error:',
    done: 'Permisos específicos consultados correctamente',
    failed: 'No fue posible consultar permisos específicos',
  },
};

const UPDATING: Record<GrantKind, Texts> = {
  posTerminal: {
    log: 'updatePosTerminalAccessGrants error:',
    done: 'Permisos específicos de terminal actualizados correctamente',
    failed: 'No fue posible actualizar permisos específicos de terminal',
  },
  operationalCashTerminal: {
    log: 'updateOperationalCashAccessGrants error:',
    done: 'Permisos específicos actualizados correctamente',
    failed: 'No fue posible actualizar permisos específicos',
  },
};

/** What everybody may do at a terminal: as it is stored, or as it works out. */
const list = (kind: GrantKind, read: typeof listTerminalGrants | typeof listStaffAccess) => {
  const { log, done, failed } = LISTING[kind];
  return answer(
    async request => {
      const { terminal, companyId } = await requireTerminal(request, request.query.terminal_id, 'read');
      return { message: done, data: await read(kind, terminal, companyId) };
    },
    { log, message: failed },
  );
};

const update = (kind: GrantKind, write: typeof replaceTerminalGrants | typeof changeStaffAccess) => {
  const { log, done, failed } = UPDATING[kind];
  return answer(
    async request => {
      const { terminal, companyId } = await requireTerminal(request, request.body.terminal_id, 'update');
      const { grants, changes } = request.body;
      const data = await write(kind, { terminal, grants, changes }, request.user, companyId);
      return { message: done, data };
    },
    { log, message: failed },
  );
};

export const TerminalAccessController = {
  getCurrentPosTerminalAccess: current('posTerminal', {
    log: 'getCurrentPosTerminalAccess error:',
    done: 'Permisos de terminal consultados correctamente',
    failed: 'No fue posible consultar permisos de terminal',
  }),
  listPosTerminalAccessGrants: list('posTerminal', listTerminalGrants),
  updatePosTerminalAccessGrants: update('posTerminal', replaceTerminalGrants),
  listPosTerminalStaff: list('posTerminal', listStaffAccess),
  changePosTerminalStaff: update('posTerminal', changeStaffAccess),
  getCurrentOperationalCashAccess: current('operationalCashTerminal', {
    log: 'getCurrentOperationalCashAccess error:',
    done: 'Permisos efectivos consultados correctamente',
    failed: 'No fue posible consultar permisos efectivos',
  }),
  listOperationalCashAccessGrants: list('operationalCashTerminal', listTerminalGrants),
  updateOperationalCashAccessGrants: update('operationalCashTerminal', replaceTerminalGrants),
  listOperationalCashStaff: list('operationalCashTerminal', listStaffAccess),
  changeOperationalCashStaff: update('operationalCashTerminal', changeStaffAccess),
};
