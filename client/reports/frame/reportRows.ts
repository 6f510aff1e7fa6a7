type Value = string | number | null | undefined;

/** Compares two values for sorting. Missing values come last in both directions. */
export function compareReportRows(a: Value, b: Value, isDescending: boolean): number {
  const isMissing = (value: Value) => value === null || value === undefined;
  if (isMissing(a) || isMissing(b)) return Number(isMissing(a)) - Number(isMissing(b));
  const order = typeof a === 'number' && typeof b === 'number' ? a - b : String(a).localeCompare(String(b));
  return isDescending ? -order : order;
}

/** Functions that read the values to sort by, under the keys of the columns. */
export type SortValues<Row> = Record<string, (row: Row) => Value>;

/** Sorts rows by the values that `read` returns. Without `read`, they keep their order. */
export const sortRows = <Row>(
  rows: Row[] | undefined,
  read: SortValues<Row>[string] | undefined,
  isDescending: boolean,
) => (read ? rows?.toSorted((a, b) => compareReportRows(read(a), read(b), isDescending)) : rows);

export const countDistinct = <Row>(rows: readonly Row[], read: (row: Row) => unknown) =>
  new Set(rows.map(read)).size;

export const sumBy = <Row>(rows: readonly Row[], read: (row: Row) => number) =>
  rows.reduce((sum, row) => sum + read(row), 0);

/** Distinct names of the rows, in the order of their first occurrence. */
export const distinctNames = <Row>(rows: readonly Row[], read: (row: Row) => string | undefined) => [
  ...new Set(rows.flatMap(row => read(row) ?? [])),
];

/** Latest date of the rows. The texts of dates sort chronologically. */
export const latestOf = <Row>(rows: readonly Row[], read: (row: Row) => string | null) =>
  rows
    .flatMap(row => read(row) ?? [])
    .sort()
    .at(-1);

/** Rows with the same name. */
export interface Group<Row> {
  name: string;
  rows: readonly Row[];
}

/** Groups rows by name, and sorts the groups by `measure` from the largest. */
export function largestGroups<Row>(
  rows: readonly Row[],
  nameOf: (row: Row) => string | undefined,
  measure: (rows: readonly Row[]) => number,
): Group<Row>[] {
  return [...Map.groupBy(rows, row => nameOf(row) ?? '')]
    .map(([name, rows]) => ({ name, rows }))
    .toSorted((a, b) => measure(b.rows) - measure(a.rows));
}
