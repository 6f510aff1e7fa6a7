import { currentTimestampSql } from '../../utils/businessTime.ts';
import { db } from '../database.ts';
import type { Cascade } from '../dialects.ts';
import { type Column, NOW } from '../model/column.ts';
import { modelNamed } from '../model/relations.ts';
import { toStored } from '../model/values.ts';
import { createIndex, dropIndex } from './createIndex.ts';
import { readSchema, type TableState, UNFILLED } from './schemaState.ts';
import type { Table } from './table.ts';

/** Creates every table that is missing, with its indexes. Tables that exist are left as they are. */
export async function createMissingTables(tables: readonly Table[], present?: Map<string, TableState>) {
  const known = present ?? (await readSchema());
  const missing = tables.filter(table => !known.has(table.name));
  // A table whose rows go with those of others can only be made after them.
  const independent = missing.filter(table => cascadesOf(table).length === 0);
  for (const table of new Set([...independent, ...missing])) await createTable(table);
}

/**
 * Gives the database every table, column and index that is missing. What is there stays as it is. Tells the
 * columns that older tables gained, as "table.column", until `markFilled` is told that their rows have their values.
 */
export async function syncSchema(tables: readonly Table[]): Promise<Set<string>> {
  const present = await readSchema();
  await createMissingTables(tables, present);
  const added = new Set<string>();
  for (const table of tables) {
    const state = present.get(table.name);
    const columns = state ? await completeTable(table, state) : [];
    for (const column of columns) added.add(`${table.name}.${column}`);
  }
  return added;
}

/** Whether the database lacks anything of these tables, or rows their values. */
export const isOutdated = (tables: readonly Table[], present: Map<string, TableState>) =>
  tables.some(table => {
    const state = present.get(table.name);
    if (!state || state.unfilled.size > 0) return true;
    return missingColumns(table, state).length > 0 || missingIndexes(table, state).length > 0;
  });

/** The rows of these columns have their values now. */
export async function markFilled(tables: readonly Table[], added: ReadonlySet<string>): Promise<void> {
  if (db.dialect === 'sqlite') return;
  for (const table of tables) {
    for (const [name, column] of Object.entries(table.columns)) {
      if (!added.has(`${table.name}.${name}`)) continue;
      await db.run(`ALTER TABLE \`${table.name}\` MODIFY COLUMN ${addedColumnSql(name, column)}`);
    }
  }
}

async function createTable(table: Table) {
  const columns = Object.entries(table.columns).map(([name, column]) => columnSql(name, column));
  const parts = [
    `\`${table.key}\` ${db.sql.keyColumn}`,
    ...columns,
    ...cascadesOf(table).flatMap(db.sql.cascade),
  ];
  await db.run(`CREATE TABLE \`${table.name}\` (${parts.join(', ')}) ${db.sql.tableOptions}`);
  const names = new Set(Object.keys(table.columns));
  await completeTable(table, { columns: names, unfilled: new Set(), indexes: new Map() });
}

/** Adds what is missing in a table and tells the columns whose rows lack their values. */
async function completeTable(table: Table, present: TableState): Promise<string[]> {
  const missing = missingColumns(table, present);
  const mark = db.dialect === 'mysql' ? ` COMMENT '${UNFILLED}'` : '';
  for (const [name, column] of missing) {
    await db.run(`ALTER TABLE \`${table.name}\` ADD COLUMN ${addedColumnSql(name, column)}${mark}`);
  }
  for (const index of missingIndexes(table, present)) await createIndex(table, index);
  for (const name of outgrown(table, present)) await dropIndex(table.name, name);
  for (const trigger of cascadesOf(table).flatMap(db.sql.cascadeTrigger)) await db.run(trigger);
  return [...present.unfilled, ...missing.map(([name]) => name)];
}

const missingColumns = (table: Table, { columns }: TableState) =>
  Object.entries(table.columns).filter(([name]) => !columns.has(name));

const missingIndexes = (table: Table, { indexes }: TableState) =>
  table.indexes.filter(({ columns }) => !indexes.has(columns.join()));

/**
 * Plain indexes of earlier versions that a longer one of this version has taken over: they would cost every sale and
 * serve nobody.
 */
function outgrown(table: Table, { indexes }: TableState): string[] {
  const wanted = table.indexes.map(index => index.columns.join());
  const isOutgrown = ([columns, name]: [string, string]) =>
    name.startsWith('ix_') &&
    !wanted.includes(columns) &&
    wanted.some(each => each.startsWith(`${columns},`));
  return [...indexes].filter(isOutgrown).map(([, name]) => name);
}

function columnSql(name: string, column: Column): string {
  const { isNullable, default: value } = column.details;
  const type = `\`${name}\` ${db.sql.columnType(column.type)} ${isNullable ? 'NULL' : 'NOT NULL'}`;
  if (value === undefined) return type;
  return `${type} DEFAULT ${value === NOW ? `(${currentTimestampSql(db)})` : literal(column, value)}`;
}

/** Rows older than the column have its default; where that is none, or their own time, they have no value. */
function addedColumnSql(name: string, column: Column): string {
  const { default: value } = column.details;
  return columnSql(name, value === undefined || value === NOW ? column.withoutDefault() : column);
}

function literal(column: Column, value: unknown): string {
  const stored = toStored(column, value, db.dialect);
  return typeof stored === 'string' ? db.sql.defaultText(stored, column.type) : String(stored);
}

/** The columns whose rows go with the row that they point at. */
function cascadesOf(table: Table): Cascade[] {
  return Object.entries(table.columns).flatMap(([column, { details }]) =>
    details.reference?.rule === 'cascade'
      ? [{ table: table.name, column, parent: modelNamed(details.reference.model).table }]
      : [],
  );
}
