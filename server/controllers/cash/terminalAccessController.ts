/*
 * Builds the handlers for access rights at a terminal, for whichever kind of grant the caller
 * names. All of them pass through requireTerminal, which demands a terminal and, for the stored
 * grants, a right on users. Two inner builders, one for reading and one for changing, are each
 * used twice with a different service function, so both pairs share their checks and texts.
 */
import type { Request } from 'express';
import { HttpError } from '../../lib/errors.ts';
import { hasPermission } from '../../services/access/permissionService.ts';
import { getAccessActions } from '../../services/terminals/placeRights.ts';
import {
  changeStaffAccess,
  listStaffAccess,
  listTerminalGrants,
  replaceTerminalGrants,
} from '../../services/terminals/staffAccessService.ts';
import type { GrantKind } from '../../services/terminals/terminalActions.ts';
import { readKey } from '../../utils/input.ts';
import { capitalized } from '../../utils/text.ts';
import { handler, requireCompanyUser } from '../handler.ts';
import { cashFailureTexts } from './cashFailureTexts.ts';

/**
 * The keys serve twice: as the right asked of hasPermission and as the way to its refusal. A
 * further right needs its text here.
 */
const REFUSALS = {
  read: 'No tienes permiso para consultar usuarios',
  update: 'No tienes permiso para administrar usuarios',
};

/** Reads the required terminal of a request. With `right`, the user also needs this right on users. */
async function requireTerminal(request: Request, given: unknown, right?: keyof typeof REFUSALS) {
  // The value may come from a query or a body, so it is unknown until readKey has read it.
  const terminal = readKey(given);
  if (!terminal) throw new HttpError(400, 'terminal_id es obligatorio');
  // Without a right this check is skipped, as getCurrent needs: users may ask for their own access
  // without any right on users.
  if (right && !(await hasPermission(request.user, 'users', right))) {
    throw new HttpError(403, REFUSALS[right]);
  }
  return { terminal, user: requireCompanyUser(request) };
}

/** Spanish terms for messages: `current` for the user's effective rights, `chosen` for the stored grants. */
interface AccessTexts {
  /**
   * Put into the handler names of the log: a log of "X" gives "listXAccessGrants error:".
   */
  log: string;
  current: string;
  chosen: string;
}

/** Handlers for access rights at a terminal: the stored grants, and the effective rights of each user. */
export function terminalAccessController(kind: GrantKind, { log, current, chosen }: AccessTexts) {
  const readHandler = (name: string, rights: string, work: (request: Request) => Promise<unknown>) =>
    handler(cashFailureTexts(name, `consultar ${rights}`), async request => ({
      message: `${capitalized(rights)} consultados correctamente`,
      data: await work(request),
    }));

  const list = (read: typeof listTerminalGrants | typeof listStaffAccess) =>
    readHandler(`list${log}AccessGrants`, chosen, async request => {
      const { terminal, user } = await requireTerminal(request, request.query.terminal_id, 'read');
      return read(kind, terminal, user);
    });

  const update = (write: typeof replaceTerminalGrants | typeof changeStaffAccess) =>
    handler(cashFailureTexts(`update${log}AccessGrants`, `actualizar ${chosen}`), async request => {
      const { terminal_id, grants, changes } = request.body;
      const { terminal, user } = await requireTerminal(request, terminal_id, 'update');
      // Both writing functions get the same object. A body with only grants leaves changes
      // undefined, and the other way round, so each must cope with the field it needs being
      // absent.
      const data = await write(kind, { terminal, grants, changes }, user);
      return { message: `${capitalized(chosen)} actualizados correctamente`, data };
    });

  return {
    getCurrent: readHandler(`getCurrent${log}Access`, current, async request => {
      const { terminal, user } = await requireTerminal(request, request.query.terminal_id);
      return { terminal_id: terminal, actions: await getAccessActions(user, kind, terminal) };
    }),
    listGrants: list(listTerminalGrants),
    replaceGrants: update(replaceTerminalGrants),
    listStaff: list(listStaffAccess),
    changeStaff: update(changeStaffAccess),
  };
}
