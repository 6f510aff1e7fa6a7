import { leadingInteger } from '../../utils/pagination.ts';

/** Locations and terminals to which a report is limited. An empty list means no limit. */
export interface ReportScope {
  locationIds: number[];
  /** Terminals that are included in addition to the locations. */
  singleTerminalIds: number[];
  /** Excludes all other terminals, whatever their location. */
  terminalIds: number[];
}

/** Reads keys from any number of query values, such as "3, 4" or a list. Invalid keys are ignored. */
export function parseIdList(...values: unknown[]): number[] {
  const items = values.flatMap(value => (typeof value === 'string' ? value.split(',') : (value ?? [])));
  const keys = items.map(item => leadingInteger(item) ?? 0);
  return [...new Set(keys.filter(key => key > 0))];
}

/** Reads the scope from a query. Without any location or terminal it is the whole company, as in the list of orders. */
export const readScope = (query: Record<string, unknown>): ReportScope => ({
  locationIds: parseIdList(query.location_ids, query.locationIds, query.location_id),
  singleTerminalIds: parseIdList(query.single_terminal_ids),
  terminalIds: parseIdList(query.terminal_ids, query.terminalIds, query.terminal_id),
});

/** SQL condition for the scope, beginning with AND. Empty lists add nothing, not even their parameters. */
export function scopeSql(scope: ReportScope, table: 'sales' | 'sessions'): string {
  const places = [
    scope.locationIds.length > 0 && `${table}.location_id IN (:locationIds)`,
    scope.singleTerminalIds.length > 0 && `${table}.terminal_id IN (:singleTerminalIds)`,
  ].filter(Boolean);
  const atPlaces = places.length > 0 ? ` AND (${places.join(' OR ')})` : '';
  return scope.terminalIds.length > 0 ? `${atPlaces} AND ${table}.terminal_id IN (:terminalIds)` : atPlaces;
}

/** Table and condition for the register sessions in the scope. */
export const sessionsInScopeSql = (scope: ReportScope) =>
  `pos_register_sessions AS sessions WHERE sessions.company_id = :companyId${scopeSql(scope, 'sessions')}`;
