import { db } from '../database.ts';
import { dropIndex } from './createIndex.ts';
import { rebuildTable } from './rebuildTable.ts';

/** Finds the unique keys on a single column, whatever their names. SQLite cannot drop one from a table definition. */
const UNIQUE_KEYS = {
  sqlite: `SELECT indexes.name, indexes.origin = 'u' AS isInDefinition FROM pragma_index_list(:table) AS indexes
    WHERE indexes."unique" AND (SELECT GROUP_CONCAT(name) FROM pragma_index_info(indexes.name)) = :column`,
  mysql: `SELECT index_name AS name, 0 AS isInDefinition FROM information_schema.statistics
    WHERE table_schema = DATABASE() AND table_name = :table AND non_unique = 0
    GROUP BY index_name HAVING GROUP_CONCAT(column_name) = :column`,
};

/** Removes a column's unique key from a table definition: either beside the column or as a constraint at the end. */
function withoutKey(definition: string, column: string): string {
  const name = `["\`[]?${column}["\`\\]]?`;
  const unique = '(?:CONSTRAINT\\s+\\S+\\s+)?UNIQUE\\b';
  return definition
    .replace(new RegExp(`,\\s*${unique}\\s*\\(\\s*${name}\\s*\\)`, 'gi'), '')
    .replace(new RegExp(`([(,]\\s*${name}\\s(?:[^,()]|\\([^)]*\\))*?)\\s*\\b${unique}`, 'i'), '$1');
}

/** Drops the unique keys of a column, so that several rows can have the same value. */
export async function dropUniqueKey(table: string, column: string): Promise<void> {
  const keys = await db.select<{ name: string; isInDefinition: number }>(UNIQUE_KEYS[db.dialect], {
    table,
    column,
  });
  for (const { name, isInDefinition } of keys) {
    if (isInDefinition) await rebuildTable(table, definition => withoutKey(definition, column));
    else await dropIndex(table, name);
  }
}
