import { db } from '../database.ts';

/** The columns and indexes of a table as they exist in the database. */
export interface TableState {
  columns: Set<string>;
  /** Columns whose older rows have no value yet. */
  pendingBackfill: Set<string>;
  /** The name of each index by its columns, joined by commas. */
  indexes: Map<string, string>;
}

/**
 * Column comment that marks a pending backfill. MySQL commits a new column at once, even if the server stops before the
 * older rows have values. SQLite adds and fills it in one transaction.
 */
export const BACKFILL_PENDING = 'unfilled';

const COLUMNS = {
  sqlite: `SELECT tables.name AS table_name, columns.name AS column_name, '' AS comment
    FROM sqlite_schema AS tables, pragma_table_info(tables.name) AS columns WHERE tables.type = 'table'`,
  mysql: `SELECT table_name AS table_name, column_name AS column_name, column_comment AS comment
    FROM information_schema.columns WHERE table_schema = DATABASE()`,
};

const INDEXES = {
  sqlite: `SELECT tables.name AS table_name, indexes.name AS index_name,
      GROUP_CONCAT(columns.name, ',' ORDER BY columns.seqno) AS column_names
    FROM sqlite_schema AS tables, pragma_index_list(tables.name) AS indexes, pragma_index_info(indexes.name) AS columns
    WHERE tables.type = 'table' AND indexes.partial = 0 GROUP BY tables.name, indexes.name`,
  mysql: `SELECT table_name AS table_name, index_name AS index_name,
      GROUP_CONCAT(column_name ORDER BY seq_in_index) AS column_names
    FROM information_schema.statistics WHERE table_schema = DATABASE() GROUP BY table_name, index_name`,
};

type ColumnEntry = Record<'table_name' | 'column_name' | 'comment', string>;
type IndexEntry = Record<'table_name' | 'index_name' | 'column_names', string>;

const namesOf = (entries: readonly ColumnEntry[]) => new Set(entries.map(entry => entry.column_name));

/** Reads the columns and indexes of all tables, by table name. */
export async function readSchema(): Promise<Map<string, TableState>> {
  const columns = Map.groupBy(await db.select<ColumnEntry>(COLUMNS[db.dialect]), entry => entry.table_name);
  const indexes = Map.groupBy(await db.select<IndexEntry>(INDEXES[db.dialect]), entry => entry.table_name);
  return new Map(
    [...columns].map(([table, entries]) => [
      table,
      {
        columns: namesOf(entries),
        pendingBackfill: namesOf(entries.filter(({ comment }) => comment === BACKFILL_PENDING)),
        indexes: new Map(indexes.get(table)?.map(entry => [entry.column_names, entry.index_name])),
      },
    ]),
  );
}
