import { db } from '../database.ts';
import { rebuildTable } from './rebuildTable.ts';

/** The unique keys of one column alone, whoever has named them. SQLite cannot drop one that the table's definition holds. */
const UNIQUE_KEYS = {
  sqlite: `SELECT indexes.name, indexes.origin = 'u' AS isInDefinition FROM pragma_index_list(:table) AS indexes
    WHERE indexes."unique" AND (SELECT GROUP_CONCAT(name) FROM pragma_index_info(indexes.name)) = :column`,
  mysql: `SELECT index_name AS name, 0 AS isInDefinition FROM information_schema.statistics
    WHERE table_schema = DATABASE() AND table_name = :table AND non_unique = 0
    GROUP BY index_name HAVING GROUP_CONCAT(column_name) = :column`,
};

const UNIQUE = /,?\s*(CONSTRAINT\s+\S+\s+)?\bUNIQUE\b(\s*\([^)]*\))?/gi;

/** Lets several rows of a table have the same value in a column, which earlier versions did not. */
export async function allowDoubles(table: string, column: string): Promise<void> {
  const keys = await db.select<{ name: string; isInDefinition: number }>(UNIQUE_KEYS[db.dialect], {
    table,
    column,
  });
  for (const { name, isInDefinition } of keys) {
    if (isInDefinition) await rebuildTable(table, definition => definition.replace(UNIQUE, ''));
    else await db.run(`DROP INDEX \`${name}\`${db.dialect === 'mysql' ? ` ON \`${table}\`` : ''}`);
  }
}
