import { currentTimestampSql } from '../../utils/businessTime.ts';
import { db } from '../database.ts';
import type { Cascade } from '../dialects.ts';
import { type Column, NOW } from '../model/column.ts';
import { modelNamed } from '../model/relations.ts';
import { toStored } from '../model/values.ts';
import { createIndex, dropIndex } from './createIndex.ts';
import { BACKFILL_PENDING, readSchema, type TableState } from './readSchema.ts';
import type { Table } from './table.ts';

/** Creates missing tables with their indexes. Existing tables stay unchanged. */
export async function createMissingTables(tables: readonly Table[], present?: Map<string, TableState>) {
  const known = present ?? (await readSchema());
  const missing = tables.filter(table => !known.has(table.name));
  // A table with cascading deletes refers to its parent tables, which must exist first.
  const independent = missing.filter(table => cascadesOf(table).length === 0);
  for (const table of new Set([...independent, ...missing])) await createTable(table);
}

/**
 * Creates missing tables, columns and indexes. Returns the columns added to existing tables, as "table.column". On
 * MySQL each later start returns them again, until `markBackfilled` records that the older rows have their values.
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

/** True if tables, columns, indexes or the backfill of a new column are missing. */
export const isOutdated = (tables: readonly Table[], present: Map<string, TableState>) =>
  tables.some(table => {
    const state = present.get(table.name);
    if (!state || state.pendingBackfill.size > 0) return true;
    return missingColumns(table, state).length > 0 || missingIndexes(table, state).length > 0;
  });

/** Removes the `BACKFILL_PENDING` comment from added columns. SQLite has none: its whole update is one transaction. */
export async function markBackfilled(tables: readonly Table[], added: ReadonlySet<string>): Promise<void> {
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
  await completeTable(table, { columns: names, pendingBackfill: new Set(), indexes: new Map() });
}

/** Adds missing columns, indexes and triggers to a table. Returns the columns whose older rows need a backfill. */
async function completeTable(table: Table, present: TableState): Promise<string[]> {
  const missing = missingColumns(table, present);
  const mark = db.dialect === 'mysql' ? ` COMMENT '${BACKFILL_PENDING}'` : '';
  for (const [name, column] of missing) {
    await db.run(`ALTER TABLE \`${table.name}\` ADD COLUMN ${addedColumnSql(name, column)}${mark}`);
  }
  for (const index of missingIndexes(table, present)) await createIndex(table, index);
  for (const name of redundantIndexesOf(table, present)) await dropIndex(table.name, name);
  for (const trigger of cascadesOf(table).flatMap(db.sql.cascadeTrigger)) await db.run(trigger);
  return [...present.pendingBackfill, ...missing.map(([name]) => name)];
}

const missingColumns = (table: Table, { columns }: TableState) =>
  Object.entries(table.columns).filter(([name]) => !columns.has(name));

const missingIndexes = (table: Table, { indexes }: TableState) =>
  table.indexes.filter(({ columns }) => !indexes.has(columns.join()));

/**
 * Indexes of earlier versions that no query uses any more. Keeping them would only slow down every sale. On MySQL, the
 * foreign keys of earlier versions may need them, unless a longer index begins with the same columns.
 */
function redundantIndexesOf(table: Table, { indexes }: TableState): string[] {
  const wanted = table.indexes.map(index => index.columns.join());
  const isRedundant = ([columns, name]: [string, string]) =>
    name.startsWith('ix_') &&
    !wanted.includes(columns) &&
    (db.dialect === 'sqlite' || wanted.some(each => each.startsWith(`${columns},`)));
  return [...indexes].filter(isRedundant).map(([, name]) => name);
}

function columnSql(name: string, column: Column): string {
  const { isNullable, default: value } = column.details;
  const type = `\`${name}\` ${db.sql.columnType(column.type)} ${isNullable ? 'NULL' : 'NOT NULL'}`;
  if (value === undefined) return type;
  return `${type} DEFAULT ${value === NOW ? `(${currentTimestampSql(db)})` : defaultSql(column, value)}`;
}

/** Gives older rows the default of an added column; NULL if it has none, or if the default is the current time. */
function addedColumnSql(name: string, column: Column): string {
  const { default: value } = column.details;
  return columnSql(name, value === undefined || value === NOW ? column.withoutDefault() : column);
}

function defaultSql(column: Column, value: unknown): string {
  const stored = toStored(column, value, db.dialect);
  return typeof stored === 'string' ? db.sql.defaultText(stored, column.type) : String(stored);
}

/** The foreign keys with ON DELETE CASCADE. */
function cascadesOf(table: Table): Cascade[] {
  return Object.entries(table.columns).flatMap(([column, { details }]) =>
    details.reference?.rule === 'cascade'
      ? [{ table: table.name, column, parent: modelNamed(details.reference.model).table }]
      : [],
  );
}
