import { Column, type ColumnType } from '../model/column.ts';

export interface Index {
  name: string;
  columns: readonly string[];
  isUnique: boolean;
}

/** What a table looks like in either database. */
export interface Table {
  name: string;
  key: string;
  /** Every column but the key. */
  columns: Readonly<Record<string, Column>>;
  /** Those of them that the model layer itself fills in with the instant of a change. */
  stamps: readonly string[];
  indexes: readonly Index[];
}

/** The columns of an index; with a name where the default one would be too long, or where older files have it. */
type IndexColumns<Name extends string> = readonly Name[] | { name: string; columns: readonly Name[] };

export interface TableDefinition<Key extends string, Columns, Stamps extends Stamped = 'both'> {
  table: string;
  key: Key;
  columns: Columns;
  /** Which of `created_at` and `updated_at` the model layer keeps; both unless told otherwise. */
  stamps?: Stamps;
  unique?: readonly IndexColumns<keyof Columns & string>[];
  indexes?: readonly IndexColumns<NoInfer<Key> | (keyof Columns & string) | 'created_at' | 'updated_at'>[];
}

export type Stamped = 'both' | 'created' | 'none';

const STAMPS = { both: ['created_at', 'updated_at'], created: ['created_at'], none: [] } as const;

export function defineTable<Key extends string, Columns extends Record<string, Column>, S extends Stamped>(
  definition: TableDefinition<Key, Columns, S>,
): Table {
  const { table, key, columns, stamps = 'both', unique = [], indexes = [] } = definition;
  const instant: ColumnType = { kind: 'dateTime' };
  const chosen = [
    ...unique.map(index => named(table, index, true)),
    ...indexes.map(index => named(table, index, false)),
  ];
  // A record that is deleted looks for those that name it, among the sales of years.
  const naming = Object.keys(columns).filter(
    name => columns[name]?.details.reference?.rule === 'keep' && !indexFor(name, chosen),
  );
  return {
    name: table,
    key,
    columns: { ...columns, ...Object.fromEntries(STAMPS[stamps].map(name => [name, new Column(instant)])) },
    stamps: STAMPS[stamps],
    indexes: [...chosen, ...naming.map(name => named(table, [name], false))],
  };
}

/** The index by which the rows with a value are found, whose first column may be the company. */
export const indexFor = (column: string, indexes: readonly Index[]) =>
  indexes.find(({ columns: [first] }) => first === column) ??
  indexes.find(({ columns: [first, second] }) => first === 'company_id' && second === column);

function named(table: string, index: IndexColumns<string>, isUnique: boolean): Index {
  if ('name' in index) return { ...index, isUnique };
  return { name: `${isUnique ? 'ux' : 'ix'}_${table}_${index.join('_')}`, columns: index, isUnique };
}
