import { db } from '../../lib/database.ts';
import { HttpError } from '../../lib/errors.ts';
import { conditionOf } from '../../lib/model/conditions.ts';
import { UserRole } from '../../model/access/userRole.ts';
import { Location } from '../../model/catalog/location.ts';
import { PosTerminal } from '../../model/sales/posTerminal.ts';
import { readKey } from '../../utils/input.ts';
import { hasFullAccess, hasPermission, readPermissions } from '../access/permissionService.ts';
import type { RequestUser } from '../access/requestUser.ts';
import { findUserGrants } from '../access/resourceAccessGrantService.ts';
import { findLocationKeys } from '../catalog/stockService.ts';
import { notDeleted } from '../deletedRecords.ts';
import { findOwn } from '../ownRecords.ts';
import { allowedActions, kindOf, possibleActions, type TerminalAction } from './terminalActions.ts';
import { canUserAccessTerminal, reachedTerminals, visibleTerminals } from './terminalVisibility.ts';

/** Where something is done, as requests and records name it. */
export type NamedPlace =
  /** At a terminal, wherever it stands. */
  | { kind: 'terminal'; terminal_id: unknown }
  /** With what a location of the company holds. */
  | { kind: 'location'; location_id: unknown }
  /** Where goods are sold. A sale may name no terminal. */
  | ({ kind: 'sale' } & PlaceOfSale);

interface PlaceOfSale {
  location_id: unknown;
  terminal_id: unknown;
}

/** The place of a sale, or of what is like one. */
export const placeOfSale = ({ location_id, terminal_id }: PlaceOfSale): NamedPlace => ({
  kind: 'sale',
  location_id,
  terminal_id,
});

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
  if (place.kind !== 'terminal' && hasFullAccess(person)) return;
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
 * Of the terminals that decide about a place, the one where least is open to somebody; nothing if she does not reach the
 * place. One statement looks at them all: a place can have thousands, and other shops wait meanwhile.
 */
async function findDecisive(place: NamedPlace, action: TerminalAction | undefined, person: RequestUser) {
  if (place.kind === 'terminal' && !isNamed(place.terminal_id)) return ALL_TERMINALS;
  const { user_id, company_id } = person;
  const visible = await visibleTerminals(person);
  const deciding = await findDeciding(place, visible, person);
  if (!deciding) return undefined;
  // One terminal of a location leads to its goods. A sale without a terminal could be one at any of them.
  const isOneEnough = place.kind === 'location';
  const among = conditionOf(PosTerminal, deciding);
  const reached = conditionOf(PosTerminal, visible);
  const [decisive] = await db.select<{ terminal_id: number; is_reached: number }>(
    `SELECT terminal_id, COALESCE(${reached.sql}, 0) AS is_reached FROM pos_terminals LEFT JOIN (
       SELECT resource_id, MAX(2 * (action = ? AND is_allowed)) AS openness FROM resource_access_grants
       WHERE company_id = ? AND user_id = ? AND resource_type = ? GROUP BY resource_id
     ) AS chosen ON chosen.resource_id = pos_terminals.terminal_id WHERE ${among.sql}
     ORDER BY is_reached ${isOneEnough ? 'DESC' : 'ASC'}, COALESCE(openness, 1) LIMIT 1`,
    [...reached.values, action ?? null, company_id, user_id, action ? kindOf(action) : null, ...among.values],
  );
  if (!decisive && place.kind !== 'terminal') return ALL_TERMINALS;
  return decisive?.is_reached ? decisive.terminal_id : undefined;
}

/** The condition of the terminals that decide about a place; none for a storeroom that is closed to the person. */
async function findDeciding(place: NamedPlace, visible: object, person: RequestUser) {
  const { company_id } = person;
  const terminals = await findTerminalsAt(place, company_id);
  if (terminals || place.kind === 'terminal') return terminals;
  if (!(await findOwn(Location, place.location_id, company_id))) return allTerminals(company_id);
  // An action that was revoked at one of her own terminals stays revoked beside them.
  return (await reachesStoreroom(person, place.location_id)) ? visible : undefined;
}

/** A location without terminals is open to those who work there, and to those who may book all movements of the stock. */
async function reachesStoreroom(person: RequestUser, location: unknown): Promise<boolean> {
  if (await hasPermission(person, 'stockMovement', 'create')) return true;
  return (await UserRole.count({ user_id: person.user_id, location_id: readKey(location) ?? 0 })) > 0;
}

const ownTerminals = (company_id: number) => ({
  'location.company_id': company_id,
  ...notDeleted(PosTerminal),
});

/**
 * The condition of the terminals of a place; none for a location without any. Where a sale names no terminal, or one that
 * has gone, these are all of its location: leaving the terminal out must not open a door.
 */
async function findTerminalsAt(place: NamedPlace, company_id: number): Promise<object | undefined> {
  const own = ownTerminals(company_id);
  if (place.kind !== 'location') {
    const named = { ...own, terminal_id: readKey(place.terminal_id) ?? 0 };
    if (place.kind === 'terminal' || (await PosTerminal.findOne({ where: named }))) return named;
  }
  const near = { ...own, location_id: readKey(place.location_id) ?? 0 };
  return (await PosTerminal.findOne({ where: near })) && near;
}

const allTerminals = async (company_id: number) => ({
  ...ownTerminals(company_id),
  location_id: await findLocationKeys(company_id),
});

/** The terminals whose registers could take the money of a sale: those of its place, or else all of the company. */
export const terminalsFor = async (place: NamedPlace, company_id: number) =>
  (await findTerminalsAt(place, company_id)) ?? allTerminals(company_id);
