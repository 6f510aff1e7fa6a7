import { DatabaseSync } from 'node:sqlite';
import { db } from '../../server/lib/database.ts';

/**
 * Steps in the query plans of SQL statements that scan a whole table, as SQLite describes them; empty if every
 * statement uses an index. Plans are made on an empty copy of the schema, because with statistics SQLite may prefer to
 * scan small tables. `statistics` are rows of `sqlite_stat1` that describe larger ones.
 */
export async function findTableScans(
  statements: readonly string[],
  statistics: readonly string[][] = [],
): Promise<string[]> {
  const empty = new DatabaseSync(':memory:');
  const tables =
    "SELECT sql FROM sqlite_schema WHERE type IN ('table', 'index') AND name NOT LIKE 'sqlite_%'";
  for (const { sql } of await db.select<{ sql: string | null }>(tables)) if (sql) empty.exec(sql);
  empty.exec('ANALYZE');
  for (const row of statistics) empty.prepare('INSERT INTO sqlite_stat1 VALUES (?, ?, ?)').run(...row);
  empty.exec('ANALYZE sqlite_schema');
  const steps = statements.flatMap(sql => empty.prepare(`EXPLAIN QUERY PLAN ${sql}`).all());
  // Constant rows and the one-row subquery "record", with which models load related records, are no tables.
  return steps.map(({ detail }) => String(detail)).filter(detail => /^SCAN (?!CONSTANT|record)/.test(detail));
}
