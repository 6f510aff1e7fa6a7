import { leadingInteger } from '../../utils/pagination.ts';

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

/** The condition that keeps the rows of these places. Without a list the parameter is not there either. */
export const inScope = ({ locationIds, terminalIds }: ReportScope, table: string) =>
  [
    locationIds.length > 0 && ` AND ${table}.location_id IN (:locationIds)`,
    terminalIds.length > 0 && ` AND ${table}.terminal_id IN (:terminalIds)`,
  ]
    .filter(Boolean)
    .join('');
