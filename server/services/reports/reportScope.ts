import { PosTerminal } from '../../model/sales/posTerminal.ts';
import { leadingInteger } from '../../utils/pagination.ts';
import { readPermissions } from '../access/permissionService.ts';
import { type TerminalUser, visibleTerminals } from '../sales/terminalVisibility.ts';

/** The places that a report is limited to. An empty list limits nothing. */
export interface ReportScope {
  locationIds: number[];
  terminalIds: number[];
}

/** The keys in any number of query values: "3, 4" or a list. Whatever is no key is passed over. */
export function parseIdList(...values: unknown[]): number[] {
  const items = values.flatMap(value => (typeof value === 'string' ? value.split(',') : (value ?? [])));
  const keys = items.map(item => leadingInteger(item) ?? 0);
  return [...new Set(keys.filter(key => key > 0))];
}

export const readScope = (query: Record<string, unknown>): ReportScope => ({
  locationIds: parseIdList(query.location_ids, query.locationIds, query.location_id),
  terminalIds: parseIdList(query.terminal_ids, query.terminalIds, query.terminal_id),
});

/**
 * The places that a query names. Whoever sees some terminals only is shown nothing of the others; whoever has nothing to
 * do with terminals keeps the books, and sees them all.
 */
export async function readVisibleScope(
  query: Record<string, unknown>,
  user: TerminalUser,
  companyId: number,
): Promise<ReportScope> {
  const scope = readScope(query);
  const isAllowed = await readPermissions(user.roles);
  if (isAllowed('posTerminals', 'readAll') || !isAllowed('posTerminals', 'read')) return scope;
  const terminals = await PosTerminal.findAll({
    where: await visibleTerminals(user, companyId),
    columns: ['terminal_id'],
  });
  const visible = terminals.map(({ terminal_id }) => terminal_id);
  const wanted = scope.terminalIds.length > 0 ? scope.terminalIds : visible;
  const terminalIds = wanted.filter(id => visible.includes(id));
  // An empty list would limit nothing, and no terminal has the key 0.
  return { ...scope, terminalIds: terminalIds.length > 0 ? terminalIds : [0] };
}

/** The condition that keeps the rows of these places. Without a list the parameter is not there either. */
export const inScope = ({ locationIds, terminalIds }: ReportScope, table: string) =>
  [
    locationIds.length > 0 && ` AND ${table}.location_id IN (:locationIds)`,
    terminalIds.length > 0 && ` AND ${table}.terminal_id IN (:terminalIds)`,
  ]
    .filter(Boolean)
    .join('');

/** The register sessions of these places. */
export function shiftsAt({ locationIds, terminalIds }: ReportScope) {
  const atLocations = `AND sessions.terminal_id IN (
    SELECT terminal_id FROM pos_terminals WHERE location_id IN (:locationIds))`;
  return `pos_register_sessions AS sessions
    WHERE sessions.company_id = :companyId
      ${locationIds.length > 0 ? atLocations : ''}
      ${terminalIds.length > 0 ? 'AND sessions.terminal_id IN (:terminalIds)' : ''}`;
}
