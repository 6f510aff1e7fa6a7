import { db } from '../lib/database.ts';
import { readSchema } from '../lib/schema/readSchema.ts';
import { createMissingTables, isOutdated, markBackfilled, syncSchema } from '../lib/schema/syncSchema.ts';
import {
  allowRepeatedNames,
  hasUnfinishedMigration,
  migrateLots,
  migratePayments,
  migrateRecords,
  separateRoles,
} from '../migrations/index.ts';
import * as modelRegistry from '../model/index.ts';
import { ensureDefaultRoles } from './access/defaultRoles.ts';
import { bootstrapPermissions } from './access/permissionService.ts';
import { deleteExpiredResults } from './reports/analyses/analysisCache.ts';

/**
 * Updates the database to the schema and data that this version needs, before anything else uses it: missing tables,
 * columns and indexes, new columns of existing rows, default roles and permissions. It can run repeatedly, but restores
 * default permissions that were removed from a role.
 */
export async function bootstrapDatabase(): Promise<void> {
  await db.transaction(async () => {
    const added = await syncSchema(allTables());
    // Updates statistics, without which SQLite hardly uses new indexes. Does nothing if there are none.
    if (db.dialect === 'sqlite') await db.run('PRAGMA optimize = 0x10002');
    await migrateRecords(added);
    await markBackfilled(allTables(), added);
    await allowRepeatedNames();
  });
  // In a separate transaction, because MySQL commits implicitly when a table changes.
  await db.transaction(async () => {
    await ensureDefaultRoles();
    await separateRoles();
    await bootstrapPermissions();
    await deleteExpiredResults();
  });
  await migratePayments();
  await migrateLots();
}

/** Creates missing tables only. */
export function ensureTables(): Promise<void> {
  return db.transaction(() => createMissingTables(allTables()));
}

/**
 * Updates the database when the server starts, with messages for the administrator, because it can take minutes. A
 * MySQL schema must first be created with `npm run db:mysql`.
 */
export async function bootstrapAtStart(): Promise<void> {
  const present = await readSchema();
  if (db.dialect === 'mysql' && !present.has('companies')) {
    throw new Error('The MySQL schema has no tables yet. Run "npm run db:mysql" first.');
  }
  const isUpdate = present.size > 0 && (isOutdated(allTables(), present) || (await hasUnfinishedMigration()));
  if (isUpdate) console.log('Bringing the records up to date. With many sales this takes some minutes…');
  await bootstrapDatabase();
  if (isUpdate) console.log('The records are up to date.');
}

const allTables = () => Object.values(modelRegistry).map(model => model.definition);
