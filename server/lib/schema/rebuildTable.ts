import { db } from '../database.ts';

interface SchemaEntry {
  type: string;
  sql: string;
}

/**
 * Gives an SQLite table a changed definition, which the engine cannot do in place: a new table takes over the
 * rows, and then the name. Everything else that the table has stays as it is.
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
    // The keys of deleted rows are never given again.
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
