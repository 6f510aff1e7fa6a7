import { db } from '../../lib/database.ts';
import { HttpError } from '../../lib/errors.ts';
import { conditionOf } from '../../lib/model/conditions.ts';
import { UserRole } from '../../model/access/userRole.ts';
import { Location } from '../../model/catalog/location.ts';
import { PosTerminal } from '../../model/sales/posTerminal.ts';
import { readKey } from '../../utils/input.ts';
import { hasFullAccess, hasPermission, loadPermissionCheck } from '../access/permissionService.ts';
import type { RequestUser } from '../access/requestUser.ts';
import { findUserGrants } from '../access/resourceAccessGrantService.ts';
import { findLocationKeys } from '../catalog/stockService.ts';
import { findCompanyRecord } from '../companyRecords.ts';
import { notDeleted } from '../deletedRecords.ts';
import { allowedActions, grantKindOf, possibleActions, type TerminalAction } from './terminalActions.ts';
import {
  accessibleTerminalsCondition,
  canUserAccessTerminal,
  visibleTerminalsCondition,
} from './terminalVisibility.ts';

/** Place where a user needs access or a right. The ids come from requests or records and are not validated yet. */
export type NamedPlace =
  /** A terminal, whatever its location. */
  | { kind: 'terminal'; terminal_id: unknown }
  /** A location of the company with its stock. */
  | { kind: 'location'; location_id: unknown }
  /** Place of a sale, which may have no terminal. */
  | ({ kind: 'sale' } & PlaceOfSale);

interface PlaceOfSale {
  location_id: unknown;
  terminal_id: unknown;
}

/** Place of a sale, or of another record with a location and terminal. */
export const placeOfSale = ({ location_id, terminal_id }: PlaceOfSale): NamedPlace => ({
  kind: 'sale',
  location_id,
  terminal_id,
});

const NO_ACCESS = 'No tienes permiso para operar este punto de venta';

const REFUSALS: { [Action in TerminalAction]?: string } = {
  'cycle.read': 'No tienes permiso para ver ciclos de este punto',
  'cycle.create': 'No tienes permiso para crear ciclos en este punto',
  'cycle.update': 'No tienes permiso para editar ciclos de este punto',
  'movement.entry.create': 'No tienes permiso para registrar entradas de caja operativa',
  'movement.exit.create': 'No tienes permiso para registrar salidas de caja operativa',
};

/**
 * Central access check: refuses users who have no access to the place, whatever their roles allow, and users without
 * the right for the action there.
 */
export async function requireRightAt(
  place: NamedPlace,
  action: TerminalAction | undefined,
  person: RequestUser,
  refusal = (action && REFUSALS[action]) ?? 'No tienes permiso para realizar esta acción en esta terminal',
): Promise<void> {
  // Administrators have access to all places of their company. A terminal named without a location must exist
  // nevertheless.
  if (place.kind !== 'terminal' && hasFullAccess(person)) return;
  const terminal = await findDecisiveTerminal(place, action, person);
  if (terminal === undefined) throw new HttpError(403, NO_ACCESS);
  if (!action) return;
  const actions = await getAccessActions(person, grantKindOf(action), terminal, possibleActions);
  if (!actions.includes(action)) throw new HttpError(403, refusal);
}

/** Refuses users without access to the place. */
export const ensureTerminalAccess = (place: NamedPlace, person: RequestUser) =>
  requireRightAt(place, undefined, person);

/** Refuses users without access to the records of a terminal, which may have been deleted since. */
export async function requireTerminalReadAccess(terminal: unknown, person: RequestUser): Promise<void> {
  if (!isNamed(terminal) || (await canUserAccessTerminal(person, terminal, accessibleTerminalsCondition)))
    return;
  throw new HttpError(403, NO_ACCESS);
}

/** Actions that roles and grants allow the user at a terminal, in their usual order. */
export async function getAccessActions(
  person: RequestUser,
  kind: ReturnType<typeof grantKindOf>,
  terminal: unknown,
  selectActions = allowedActions,
) {
  const grants = await findUserGrants(person, { resource_type: kind, resource_id: terminal });
  if (!grants) return [];
  return selectActions(kind, {
    isAdministrator: hasFullAccess(person),
    has: await loadPermissionCheck(person),
    grants,
  });
}

const isNamed = (terminal: unknown) => Boolean(terminal) && Number(terminal) !== 0;

/** Stands for no terminal. Grants for the whole company count there, too. */
const ALL_TERMINALS = 0;

/**
 * Finds the terminal that decides about the user's rights at a place: the one with the fewest rights. Undefined if the
 * user has no access to the place. One query covers all terminals, because a place can have thousands while other
 * companies wait.
 */
async function findDecisiveTerminal(
  place: NamedPlace,
  action: TerminalAction | undefined,
  person: RequestUser,
) {
  if (place.kind === 'terminal' && !isNamed(place.terminal_id)) return ALL_TERMINALS;
  const { user_id, company_id } = person;
  const visible = await visibleTerminalsCondition(person);
  const deciding = await decidingTerminalsCondition(place, visible, person);
  if (!deciding) return undefined;
  // Access to one terminal of a location gives access to its stock. A sale without a terminal could belong to any of
  // them, so it requires access to all.
  const isOneEnough = place.kind === 'location';
  const among = conditionOf(PosTerminal, deciding);
  const reached = conditionOf(PosTerminal, visible);
  const [decisive] = await db.select<{ terminal_id: number; is_reached: number }>(
    `SELECT terminal_id, COALESCE(${reached.sql}, 0) AS is_reached FROM pos_terminals LEFT JOIN (
       SELECT resource_id, MAX(2 * (action = ? AND is_allowed)) AS openness FROM resource_access_grants
       WHERE company_id = ? AND user_id = ? AND resource_type = ? GROUP BY resource_id
     ) AS chosen ON chosen.resource_id = pos_terminals.terminal_id WHERE ${among.sql}
     ORDER BY is_reached ${isOneEnough ? 'DESC' : 'ASC'}, COALESCE(openness, 1) LIMIT 1`,
    [
      ...reached.values,
      action ?? null,
      company_id,
      user_id,
      action ? grantKindOf(action) : null,
      ...among.values,
    ],
  );
  if (!decisive && place.kind !== 'terminal') return ALL_TERMINALS;
  return decisive?.is_reached ? decisive.terminal_id : undefined;
}

/** Condition for the terminals that decide about a place; undefined for a storeroom that the user has no access to. */
async function decidingTerminalsCondition(place: NamedPlace, visible: object, person: RequestUser) {
  const { company_id } = person;
  const terminals = await placeTerminalsCondition(place, company_id);
  if (terminals || place.kind === 'terminal') return terminals;
  if (!(await findCompanyRecord(Location, place.location_id, company_id))) return allTerminals(company_id);
  // For a storeroom, the user's own terminals decide: an action that was revoked at one of them is revoked here as
  // well.
  return (await hasStoreroomAccess(person, place.location_id)) ? visible : undefined;
}

/**
 * True if the user has access to a location without terminals: the user works there, or may record all stock movements.
 */
async function hasStoreroomAccess(person: RequestUser, location: unknown): Promise<boolean> {
  if (await hasPermission(person, 'stockMovement', 'create')) return true;
  return (await UserRole.count({ user_id: person.user_id, location_id: readKey(location) ?? 0 })) > 0;
}

const companyTerminals = (company_id: number) => ({
  'location.company_id': company_id,
  ...notDeleted(PosTerminal),
});

/**
 * Condition for the terminals of a place; undefined for a location without any. If a sale has no terminal, or a deleted
 * one, all terminals of its location count: leaving out the terminal must not bypass the check.
 */
async function placeTerminalsCondition(place: NamedPlace, company_id: number): Promise<object | undefined> {
  const own = companyTerminals(company_id);
  if (place.kind !== 'location') {
    const named = { ...own, terminal_id: readKey(place.terminal_id) ?? 0 };
    if (place.kind === 'terminal' || (await PosTerminal.findOne({ where: named }))) return named;
  }
  const near = { ...own, location_id: readKey(place.location_id) ?? 0 };
  return (await PosTerminal.findOne({ where: near })) && near;
}

const allTerminals = async (company_id: number) => ({
  ...companyTerminals(company_id),
  location_id: await findLocationKeys(company_id),
});

/**
 * Condition for the terminals whose registers could take the money of a sale: those of its place, or else all of the
 * company.
 */
export const registerTerminalsCondition = async (place: NamedPlace, company_id: number) =>
  (await placeTerminalsCondition(place, company_id)) ?? allTerminals(company_id);
