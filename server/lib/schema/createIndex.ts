import { db } from '../database.ts';
import type { Index, Table } from './table.ts';

/**
 * Creates an index. Duplicates in older records would make a unique index fail and stop the server from starting: on
 * SQLite a partial index leaves them out, and each start logs them until they are corrected.
 */
export async function createIndex(table: Table, index: Index): Promise<void> {
  const duplicates = index.isUnique ? await findDuplicates(table, index) : [];
  for (const { keys, ...values } of duplicates) {
    const rowsText = `${table.key} ${keys.join(', ')} of the table "${table.name}"`;
    console.error(`Only one row may have ${JSON.stringify(values)}, but several do: ${rowsText}`);
  }
  const excludedKeys = duplicates.flatMap(({ keys: [_first, ...others] }) => others);
  const isPartial = excludedKeys.length > 0 && db.dialect === 'sqlite';
  const columns = index.columns.map(column => `\`${column}\``).join(', ');
  const rows = isPartial ? ` WHERE ${table.key} NOT IN (${excludedKeys.join(', ')})` : '';
  const sql = `CREATE ${index.isUnique ? 'UNIQUE ' : ''}INDEX \`${index.name}\` ON \`${table.name}\` (${columns})${rows}`;
  if (db.dialect === 'sqlite') {
    // An earlier start may have created a partial index that leaves out rows corrected since.
    const [present] = await db.select<{ sql: string }>('SELECT sql FROM sqlite_schema WHERE name = ?', [
      index.name,
    ]);
    if (present?.sql === sql) return;
    if (present) await dropIndex(table.name, index.name);
  }
  await db.run(sql);
}

export const dropIndex = (table: string, name: string) =>
  db.run(`DROP INDEX \`${name}\`${db.dialect === 'mysql' ? ` ON \`${table}\`` : ''}`);

/** Finds duplicates of a unique index: the shared values and the sorted primary keys of the rows. */
async function findDuplicates(table: Table, { columns }: Index) {
  const names = columns.map(column => `\`${column}\``);
  const rows = await db.select<{ keys: string }>(
    `SELECT ${names.join(', ')}, GROUP_CONCAT(${table.key}) AS \`keys\` FROM \`${table.name}\`
     WHERE ${names.map(name => `${name} IS NOT NULL`).join(' AND ')}
     GROUP BY ${names.join(', ')} HAVING COUNT(*) > 1`,
  );
  return rows.map(row => ({
    ...row,
    keys: row.keys
      .split(',')
      .map(Number)
      .sort((a, b) => a - b),
  }));
}
