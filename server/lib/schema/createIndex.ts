import { db } from '../database.ts';
import type { Index, Table } from './table.ts';

/**
 * Creates an index. Rows of an older file that a unique key would forbid do not keep the shop closed: on SQLite
 * the key holds for all others, and each start names these until somebody has changed them.
 */
export async function createIndex(table: Table, index: Index): Promise<void> {
  const doubles = index.isUnique ? await findDoubles(table, index) : [];
  for (const { keys, ...values } of doubles) {
    const what = `${table.key} ${keys.join(', ')} of the table "${table.name}"`;
    console.error(`Only one row may have ${JSON.stringify(values)}, but several do: ${what}`);
  }
  const later = doubles.flatMap(({ keys: [_first, ...others] }) => others);
  const isPartial = later.length > 0 && db.dialect === 'sqlite';
  const columns = index.columns.map(column => `\`${column}\``).join(', ');
  const rows = isPartial ? ` WHERE ${table.key} NOT IN (${later.join(', ')})` : '';
  const sql = `CREATE ${index.isUnique ? 'UNIQUE ' : ''}INDEX \`${index.name}\` ON \`${table.name}\` (${columns})${rows}`;
  if (db.dialect === 'sqlite') {
    // An earlier start may have left one that holds for fewer rows.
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

/** The values that several rows share although only one may have them, with the keys of these rows. */
async function findDoubles(table: Table, { columns }: Index) {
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
