import { db } from '../database.ts';

interface SchemaEntry {
  type: string;
  sql: string;
}

/**
 * Changes the definition of an SQLite table, which ALTER TABLE cannot do: copies the rows to a new table, which then
 * replaces the old one. Indexes, triggers and the auto-increment counter are kept.
 */
export async function rebuildTable(table: string, change: (definition: string) => string): Promise<void> {
  await db.transaction(async () => {
    const entries = await db.select<SchemaEntry>(
      "SELECT type, sql FROM sqlite_schema WHERE tbl_name = ? AND sql IS NOT NULL ORDER BY type = 'table' DESC",
      [table],
    );
    const [{ sql: definition } = { sql: '' }, ...indexesAndTriggers] = entries;
    const rebuilt = `${table}_rebuilt`;
    await db.run(change(definition).replace(table, rebuilt));
    await db.run(`INSERT INTO ${rebuilt} SELECT * FROM ${table}`);
    // Keeps the auto-increment counter, so that keys of deleted rows are never reused.
    await db.run('DELETE FROM sqlite_sequence WHERE name = ?', [rebuilt]);
    await db.run(
      'INSERT INTO sqlite_sequence (name, seq) SELECT ?, seq FROM sqlite_sequence WHERE name = ?',
      [rebuilt, table],
    );
    await db.run(`DROP TABLE ${table}`);
    await db.run(`ALTER TABLE ${rebuilt} RENAME TO ${table}`);
    for (const { sql } of indexesAndTriggers) await db.run(sql);
  });
}
