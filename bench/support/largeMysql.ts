import { existsSync, renameSync, rmSync } from 'node:fs';
import { DatabaseSync } from 'node:sqlite';
import { Readable } from 'node:stream';
import type { Connection } from 'mysql2/promise';
import { startMariadb } from '../../tests/support/mariadb.ts';
import { end, startEmptyMysql } from './emptyMysql.ts';
import { cachedShopFile } from './largeDatabase.ts';

const DB_NAME = 'large_shop';
const cachedFolder = cachedShopFile.replace(/\.sqlite$/, '-mariadb');

/** Starts a MariaDB server with the same large shop. Cached between runs, because copying it takes some minutes. */
export async function startLargeMysql() {
  if (!existsSync(cachedFolder)) await copyShop(`${cachedFolder}.new`);
  const { process: database, environment } = await startMariadb(cachedFolder);
  // Stops the database if the benchmark fails. Otherwise the next one would find its files locked.
  process.once('exit', () => database.kill());
  return {
    settings: { ...environment, DB_DIALECT: 'mysql', DB_NAME },
    stop: () => end(database),
  };
}

async function copyShop(directory: string) {
  rmSync(directory, { recursive: true, force: true });
  const { connection, stop } = await startEmptyMysql(directory, DB_NAME, ['--innodb-buffer-pool-size=1G']);
  // With both checks off, the server loads an empty table in bulk and sorts its indexes once.
  await connection.query('SET unique_checks = 0, foreign_key_checks = 0');
  const source = new DatabaseSync(cachedShopFile, { readOnly: true });
  const [tables] = await connection.query({ sql: 'SHOW TABLES', rowsAsArray: true });
  for (const [table] of tables as string[][]) {
    await connection.query(`TRUNCATE ${table}`);
    await copyTable(source, connection, table as string);
    await connection.query(`ANALYZE TABLE ${table}`);
  }
  source.close();
  await stop();
  // Renamed when complete, so that an interrupted copy is never used.
  renameSync(directory, cachedFolder);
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

/** Rows in the format of LOAD DATA, in chunks of a megabyte. */
function* linesOf(rows: Iterable<unknown[]>) {
  let text = '';
  for (const row of rows) {
    text += `${row.map(formatValue).join('\t')}\n`;
    if (text.length < 1_000_000) continue;
    yield Buffer.from(text);
    text = '';
  }
  // An empty chunk would signal the end of the file.
  if (text) yield Buffer.from(text);
}

const formatValue = (value: unknown) =>
  value === null ? '\\N' : String(value).replace(/[\\\t\n]/g, character => `\\${character}`);
