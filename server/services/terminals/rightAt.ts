import { db } from '../../lib/database.ts';
import { HttpError } from '../../lib/errors.ts';
import { conditionOf } from '../../lib/model/conditions.ts';
import { PosTerminal } from '../../model/sales/posTerminal.ts';
import { readKey } from '../../utils/input.ts';
import { hasFullAccess, readPermissions } from '../access/permissionService.ts';
import type { RequestUser } from '../access/requestUser.ts';
import { findUserGrants } from '../access/resourceAccessGrantService.ts';
import { findLocationKeys } from '../catalog/stockService.ts';
import { notDeleted } from '../deletedRecords.ts';
import { allowedActions, kindOf, possibleActions, type TerminalAction } from './terminalActions.ts';
import { canUserAccessTerminal, reachedTerminals, visibleTerminals } from './terminalVisibility.ts';

/**
 * Where something is done, as requests and records name it: at a terminal, with what a location holds, or where somebody
 * sells. A sale may leave the terminal out, which is null then.
 */
export interface NamedPlace {
  terminal_id?: unknown;
  location_id?: unknown;
}

const UNREACHED = 'No tienes permiso para operar este punto de venta';

const REFUSALS: { [Action in TerminalAction]?: string } = {
  'cycle.read': 'No tienes permiso para ver ciclos de este punto',
  'cycle.create': 'No tienes permiso para crear ciclos en este punto',
  'cycle.update': 'No tienes permiso para editar ciclos de este punto',
  'movement.entry.create': 'No tienes permiso para registrar entradas de caja operativa',
  'movement.exit.create': 'No tienes permiso para registrar salidas de caja operativa',
};

/**
 * Whether this person may do this at this place: the one question that every road to a place asks. Whoever does not
 * reach it does nothing there, whatever her roles allow.
 */
export async function requireRightAt(
  place: NamedPlace,
  action: TerminalAction | undefined,
  person: RequestUser,
  refusal = (action && REFUSALS[action]) ?? 'No tienes permiso para realizar esta acción en esta terminal',
): Promise<void> {
  // Administrators reach every place of their company. A terminal that is named alone has to be there all the same.
  if (place.location_id !== undefined && hasFullAccess(person)) return;
  const terminal = await findDecisive(place, action, person);
  if (terminal === undefined) throw new HttpError(403, UNREACHED);
  if (!action) return;
  const actions = await getAccessActions(person, kindOf(action), terminal, possibleActions);
  if (!actions.includes(action)) throw new HttpError(403, refusal);
}

/** The same where reaching the place is enough. */
export const ensureTerminalAccess = (place: NamedPlace, person: RequestUser) =>
  requireRightAt(place, undefined, person);

/** The same for reading what was done at a terminal, which may have been deleted since. */
export async function requireReadingAt(terminal: unknown, person: RequestUser): Promise<void> {
  if (!isNamed(terminal) || (await canUserAccessTerminal(person, terminal, reachedTerminals))) return;
  throw new HttpError(403, UNREACHED);
}

/** What her roles and what was chosen for her allow somebody at a terminal, in the usual order. */
export async function getAccessActions(
  person: RequestUser,
  kind: ReturnType<typeof kindOf>,
  terminal: unknown,
  comesTo = allowedActions,
) {
  const grants = await findUserGrants(person, { resource_type: kind, resource_id: terminal });
  if (!grants) return [];
  return comesTo(kind, {
    isAdministrator: hasFullAccess(person),
    has: await readPermissions(person),
    grants,
  });
}

const isNamed = (terminal: unknown) => Boolean(terminal) && Number(terminal) !== 0;

/** Stands for no terminal: what was chosen for the whole company counts there, too. */
const ALL_TERMINALS = 0;

/**
 * Of the terminals that a place stands for, the one where least is open to somebody; nothing if she does not reach the
 * place. One statement looks at them all: a place can have thousands, and other shops wait meanwhile.
 */
async function findDecisive(place: NamedPlace, action: TerminalAction | undefined, person: RequestUser) {
  const isTerminal = place.location_id === undefined;
  if (isTerminal && !isNamed(place.terminal_id)) return ALL_TERMINALS;
  const { user_id, company_id } = person;
  const among = conditionOf(PosTerminal, await terminalsFor(place, company_id));
  const reached = conditionOf(PosTerminal, await visibleTerminals(person));
  const [decisive] = await db.select<{ terminal_id: number; is_reached: number }>(
    `SELECT terminal_id, COALESCE(${reached.sql}, 0) AS is_reached FROM pos_terminals LEFT JOIN (
       SELECT resource_id, MAX(2 * (action = ? AND is_allowed)) AS openness FROM resource_access_grants
       WHERE company_id = ? AND user_id = ? AND resource_type = ? GROUP BY resource_id
     ) AS chosen ON chosen.resource_id = pos_terminals.terminal_id WHERE ${among.sql}
     ORDER BY is_reached ${isForSale(place) ? 'ASC' : 'DESC'}, COALESCE(openness, 1) LIMIT 1`,
    [...reached.values, action ?? null, company_id, user_id, action ? kindOf(action) : null, ...among.values],
  );
  if (!decisive && !isTerminal) return ALL_TERMINALS;
  return decisive?.is_reached ? decisive.terminal_id : undefined;
}

/** Whoever reaches one terminal of a location reaches its goods. A sale without a terminal stands for all of them. */
const isForSale = ({ terminal_id }: NamedPlace) => terminal_id !== undefined;

/**
 * The condition of the terminals that a place stands for. Where a sale names none, or one that has gone, that is every
 * terminal of the location, or of the company where the location has none: leaving the terminal out must not open a door.
 */
export async function terminalsFor(place: NamedPlace, company_id: number) {
  const { terminal_id, location_id } = place;
  const own = { 'location.company_id': company_id, ...notDeleted(PosTerminal) };
  const named = { ...own, terminal_id: readKey(terminal_id) ?? 0 };
  if (location_id === undefined || (await PosTerminal.findOne({ where: named }))) return named;
  const near = { ...own, location_id: readKey(location_id) ?? 0 };
  if (!isForSale(place) || (await PosTerminal.findOne({ where: near }))) return near;
  return { ...own, location_id: await findLocationKeys(company_id) };
}
