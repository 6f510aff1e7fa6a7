import { Column, type ColumnType } from '../model/column.ts';

export interface Index {
  name: string;
  columns: readonly string[];
  isUnique: boolean;
}

/** Table definition, independent of the SQL dialect. */
export interface Table {
  name: string;
  key: string;
  /** All columns except the primary key. */
  columns: Readonly<Record<string, Column>>;
  /** The timestamp columns that the model layer sets by itself. */
  stamps: readonly string[];
  indexes: readonly Index[];
}

/** The columns of an index, with a name if the default one is too long or existing databases use another one. */
type IndexColumns<Name extends string> = readonly Name[] | { name: string; columns: readonly Name[] };

export interface TableDefinition<Key extends string, Columns, Stamps extends TimestampColumns = 'both'> {
  table: string;
  key: Key;
  columns: Columns;
  /** Which of `created_at` and `updated_at` the table has; both by default. */
  stamps?: Stamps;
  unique?: readonly IndexColumns<keyof Columns & string>[];
  indexes?: readonly IndexColumns<NoInfer<Key> | (keyof Columns & string) | 'created_at' | 'updated_at'>[];
}

export type TimestampColumns = 'both' | 'created' | 'none';

const STAMPS = { both: ['created_at', 'updated_at'], created: ['created_at'], none: [] } as const;

export function defineTable<
  Key extends string,
  Columns extends Record<string, Column>,
  S extends TimestampColumns,
>(definition: TableDefinition<Key, Columns, S>): Table {
  const { table, key, columns, stamps = 'both', unique = [], indexes = [] } = definition;
  const instant: ColumnType = { kind: 'dateTime' };
  const declared = [
    ...unique.map(index => named(table, index, true)),
    ...indexes.map(index => named(table, index, false)),
  ];
  // Deleting a record searches for rows that refer to it, among years of sales: such columns need an index.
  const unindexedReferences = Object.keys(columns).filter(
    name => columns[name]?.details.reference?.rule === 'keep' && !indexFor(name, declared),
  );
  return {
    name: table,
    key,
    columns: { ...columns, ...Object.fromEntries(STAMPS[stamps].map(name => [name, new Column(instant)])) },
    stamps: STAMPS[stamps],
    indexes: [...declared, ...unindexedReferences.map(name => named(table, [name], false))],
  };
}

/** Finds an index for lookups by a column: it begins with the column, or with `company_id` and the column. */
export const indexFor = (column: string, indexes: readonly Index[]) =>
  indexes.find(({ columns: [first] }) => first === column) ??
  indexes.find(({ columns: [first, second] }) => first === 'company_id' && second === column);

function named(table: string, index: IndexColumns<string>, isUnique: boolean): Index {
  if ('name' in index) return { ...index, isUnique };
  return { name: `${isUnique ? 'ux' : 'ix'}_${table}_${index.join('_')}`, columns: index, isUnique };
}
