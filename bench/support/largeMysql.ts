import { existsSync, renameSync, rmSync } from 'node:fs';
import { DatabaseSync } from 'node:sqlite';
import { Readable } from 'node:stream';
import type { Connection } from 'mysql2/promise';
import { startMariadb } from '../../tests/support/mariadb.ts';
import { end, startEmptyMysql } from './emptyMysql.ts';
import { keptShop } from './largeDatabase.ts';

const DB_NAME = 'large_shop';
const kept = keptShop.replace(/\.sqlite$/, '-mariadb');

/** The same large shop on a MariaDB server, as settings for ours. Copying it takes some minutes, so it is kept. */
export async function startLargeMysql() {
  if (!existsSync(kept)) await makeShop(`${kept}.new`);
  const { process: database, environment } = await startMariadb(kept);
  // The next benchmark finds the files in use where this one fails and leaves it running.
  process.once('exit', () => database.kill());
  return {
    settings: { ...environment, DB_DIALECT: 'mysql', DB_NAME },
    stop: () => end(database),
  };
}

async function makeShop(directory: string) {
  rmSync(directory, { recursive: true, force: true });
  const { connection, stop } = await startEmptyMysql(directory, DB_NAME, ['--innodb-buffer-pool-size=1G']);
  // With both checks off, the server fills an empty table and sorts its indexes once.
  await connection.query('SET unique_checks = 0, foreign_key_checks = 0');
  const source = new DatabaseSync(keptShop, { readOnly: true });
  const [tables] = await connection.query({ sql: 'SHOW TABLES', rowsAsArray: true });
  for (const [table] of tables as string[][]) {
    await connection.query(`TRUNCATE ${table}`);
    await copyTable(source, connection, table as string);
    await connection.query(`ANALYZE TABLE ${table}`);
  }
  source.close();
  await stop();
  // Nobody finds half a shop.
  renameSync(directory, kept);
}

async function copyTable(source: DatabaseSync, connection: Connection, table: string) {
  const statement = source.prepare(`SELECT * FROM ${table}`);
  const columns = statement.columns().map(({ name }) => `\`${name}\``);
  statement.setReturnArrays(true);
  const lines = Readable.from(linesOf(statement.iterate() as unknown as Iterable<unknown[]>));
  await connection.query({
    sql: `LOAD DATA LOCAL INFILE 'rows' INTO TABLE ${table} (${columns.join(', ')})`,
    infileStreamFactory: () => lines,
  });
}

/** The rows as the server reads them from a file, thousands at a time. */
function* linesOf(rows: Iterable<unknown[]>) {
  let text = '';
  for (const row of rows) {
    text += `${row.map(write).join('\t')}\n`;
    if (text.length < 1_000_000) continue;
    yield Buffer.from(text);
    text = '';
  }
  // Nothing at all would tell the server that the file ends here.
  if (text) yield Buffer.from(text);
}

const write = (value: unknown) =>
  value === null ? '\\N' : String(value).replace(/[\\\t\n]/g, character => `\\${character}`);
