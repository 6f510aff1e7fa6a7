type Value = string | number | null | undefined;

/** What is missing stands last in both directions. */
export function compareReportRows(a: Value, b: Value, isDescending: boolean): number {
  const isMissing = (value: Value) => value === null || value === undefined;
  if (isMissing(a) || isMissing(b)) return Number(isMissing(a)) - Number(isMissing(b));
  const order = typeof a === 'number' && typeof b === 'number' ? a - b : String(a).localeCompare(String(b));
  return isDescending ? -order : order;
}

/** What rows can be sorted by. */
export type Orders<Row> = Record<string, (row: Row) => Value>;

/** Rows in the order of what is read of them. Where nothing is, they stay as they came. */
export const sortRows = <Row>(
  rows: Row[] | undefined,
  read: Orders<Row>[string] | undefined,
  isDescending: boolean,
) => (read ? rows?.toSorted((a, b) => compareReportRows(read(a), read(b), isDescending)) : rows);

export const countDifferent = <Row>(rows: readonly Row[], read: (row: Row) => unknown) =>
  new Set(rows.map(read)).size;

export const sumBy = <Row>(rows: readonly Row[], read: (row: Row) => number) =>
  rows.reduce((sum, row) => sum + read(row), 0);

/** The different names of rows, in the order in which they first come. */
export const differentNames = <Row>(rows: readonly Row[], read: (row: Row) => string | undefined) => [
  ...new Set(rows.flatMap(row => read(row) ?? [])),
];

/** The latest date of rows, which is also the greatest text. */
export const latestOf = <Row>(rows: readonly Row[], read: (row: Row) => string | null) =>
  rows
    .flatMap(row => read(row) ?? [])
    .sort()
    .at(-1);

/** Rows that have a name in common. */
export interface Group<Row> {
  name: string;
  rows: readonly Row[];
}

/** Rows under their common names, those that come to most first. */
export function largestGroups<Row>(
  rows: readonly Row[],
  nameOf: (row: Row) => string | undefined,
  measure: (rows: readonly Row[]) => number,
): Group<Row>[] {
  return [...Map.groupBy(rows, row => nameOf(row) ?? '')]
    .map(([name, rows]) => ({ name, rows }))
    .toSorted((a, b) => measure(b.rows) - measure(a.rows));
}
