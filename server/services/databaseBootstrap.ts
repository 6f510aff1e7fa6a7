import { db } from '../lib/database.ts';
import { readSchema } from '../lib/schema/schemaState.ts';
import { createMissingTables, isOutdated, markFilled, syncSchema } from '../lib/schema/syncSchema.ts';
import {
  allowRepeatedNames,
  hasPaymentsToMigrate,
  migratePayments,
  migrateRecords,
  separateRoles,
} from '../migrations/index.ts';
import * as modelRegistry from '../model/index.ts';
import { ensureFirstRoles } from './access/firstRoles.ts';
import { bootstrapPermissions } from './access/permissionService.ts';
import { forgetOldResults } from './reports/analyses/analysisCache.ts';

/**
 * Brings the database to what this version needs, before anything else uses it: missing tables, columns and
 * indexes, the values of columns that older rows lack, the first roles and their permissions. Run again, it
 * changes nothing, but for default permissions that a role has lost since.
 */
export async function bootstrapDatabase(): Promise<void> {
  await db.transaction(async () => {
    const added = await syncSchema(allTables());
    // The engine makes little of a new index before it has looked at it. Where nothing is new, this does nothing.
    if (db.dialect === 'sqlite') await db.run('PRAGMA optimize = 0x10002');
    await migrateRecords(added);
    await markFilled(allTables(), added);
    await allowRepeatedNames();
  });
  // Apart from the tables: MySQL ends a transaction wherever one of them changes.
  await db.transaction(async () => {
    await ensureFirstRoles();
    await separateRoles();
    await bootstrapPermissions();
    await forgetOldResults();
  });
  await migratePayments();
}

/** Creates the tables that are missing, and nothing else. */
export function ensureTables(): Promise<void> {
  return db.transaction(() => createMissingTables(allTables()));
}

/**
 * A MySQL schema is made by `npm run db:mysql`; from then on the server keeps it up to date itself. Whoever looks at the
 * terminal learns why the shop does not open yet.
 */
export async function bootstrapAtStart(): Promise<void> {
  const present = await readSchema();
  if (db.dialect === 'mysql' && !present.has('companies')) {
    throw new Error('The MySQL schema has no tables yet. Run "npm run db:mysql" first.');
  }
  const isUpdate = present.size > 0 && (isOutdated(allTables(), present) || (await hasPaymentsToMigrate()));
  if (isUpdate) console.log('Bringing the records up to date. With many sales this takes some minutes…');
  await bootstrapDatabase();
  if (isUpdate) console.log('The records are up to date.');
}

const allTables = () => Object.values(modelRegistry).map(model => model.definition);
