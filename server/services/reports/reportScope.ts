import { leadingInteger } from '../../utils/pagination.ts';

/** The places that a report is limited to. An empty list limits nothing. */
export interface ReportScope {
  locationIds: number[];
  /** Terminals that count beside the locations, with which they add up. */
  singleTerminalIds: number[];
  /** Nothing of other terminals counts, wherever they stand. */
  terminalIds: number[];
}

/** The keys in any number of query values: "3, 4" or a list. Whatever is no key is passed over. */
export function parseIdList(...values: unknown[]): number[] {
  const items = values.flatMap(value => (typeof value === 'string' ? value.split(',') : (value ?? [])));
  const keys = items.map(item => leadingInteger(item) ?? 0);
  return [...new Set(keys.filter(key => key > 0))];
}

/** The places that a query names. As in the list of orders, those of the whole company count where it names none. */
export const readScope = (query: Record<string, unknown>): ReportScope => ({
  locationIds: parseIdList(query.location_ids, query.locationIds, query.location_id),
  singleTerminalIds: parseIdList(query.single_terminal_ids),
  terminalIds: parseIdList(query.terminal_ids, query.terminalIds, query.terminal_id),
});

/** The condition that keeps what lies at these places. Without a list the parameter is not there either. */
export function inScope(scope: ReportScope, table: 'sales' | 'sessions'): string {
  const places = [
    scope.locationIds.length > 0 && `${table}.location_id IN (:locationIds)`,
    scope.singleTerminalIds.length > 0 && `${table}.terminal_id IN (:singleTerminalIds)`,
  ].filter(Boolean);
  const atPlaces = places.length > 0 ? ` AND (${places.join(' OR ')})` : '';
  return scope.terminalIds.length > 0 ? `${atPlaces} AND ${table}.terminal_id IN (:terminalIds)` : atPlaces;
}

/** The register sessions of these places. */
export const shiftsAt = (scope: ReportScope) =>
  `pos_register_sessions AS sessions WHERE sessions.company_id = :companyId${inScope(scope, 'sessions')}`;
