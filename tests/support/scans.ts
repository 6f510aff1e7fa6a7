import { DatabaseSync } from 'node:sqlite';
import { db } from '../../server/lib/database.ts';

/** The steps of SQLite in which the statements read a whole table, planned without knowledge of how small the tables are. */
export async function findScans(statements: readonly string[]): Promise<string[]> {
  const empty = new DatabaseSync(':memory:');
  const tables =
    "SELECT sql FROM sqlite_schema WHERE type IN ('table', 'index') AND name NOT LIKE 'sqlite_%'";
  for (const { sql } of await db.select<{ sql: string | null }>(tables)) if (sql) empty.exec(sql);
  const steps = statements.flatMap(sql => empty.prepare(`EXPLAIN QUERY PLAN ${sql}`).all());
  // One row that the statement makes up itself is no table.
  return steps.map(({ detail }) => String(detail)).filter(detail => /^SCAN (?!CONSTANT|record)/.test(detail));
}
