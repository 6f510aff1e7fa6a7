import { db } from '../lib/database.ts';
import { allowDoubles } from '../lib/schema/allowDoubles.ts';
import { rebuildTable } from '../lib/schema/rebuildTable.ts';
import { readSchema } from '../lib/schema/schemaState.ts';
import { createMissingTables, isOutdated, markFilled, syncSchema } from '../lib/schema/syncSchema.ts';
import * as modelRegistry from '../model/index.ts';
import { ensureFirstRoles } from './access/firstRoles.ts';
import { separateRoles } from './access/ownRoles.ts';
import { bootstrapPermissions } from './access/permissionService.ts';
import { ensureCompanyUnitsForAllExistingProducts } from './catalog/companyUnits.ts';
import { migrateGrants } from './migrations/migrateGrants.ts';
import { hasPaymentsToMigrate, migratePayments } from './migrations/migratePayments.ts';
import { migrateRecords } from './migrations/migrateRecords.ts';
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
    await ensureCompanyUnitsForAllExistingProducts();
    if (db.dialect === 'sqlite') {
      await ensurePosSalePaymentMethodNullable();
      await fillPresentationSnapshots();
    }
    await migrateRecords(added);
    await migrateGrants(added);
    await markFilled(allTables(), added);
    // In earlier versions these names were taken for all companies at once.
    await allowDoubles('roles', 'name');
    await allowDoubles('users', 'username');
    await allowDoubles('products', 'sku');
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

/** Older files demand a payment method of every sale; a sale on credit has none. */
async function ensurePosSalePaymentMethodNullable() {
  const [column] = await db.select<{ isRequired: number }>(
    `SELECT "notnull" AS isRequired FROM pragma_table_info('pos_sales') WHERE name = 'payment_method_id'`,
  );
  if (!column?.isRequired) return;
  await rebuildTable('pos_sales', definition =>
    definition.replace(/(\bpayment_method_id\b[^,]*?)\s+NOT\s+NULL/i, '$1'),
  );
}

const WITHOUT_SNAPSHOT = `presentation_id IS NOT NULL AND (presentation_name IS NULL
  OR presentation_equivalence_units IS NULL OR presentation_sale_price IS NULL)`;

/** Sale lines that are older than the copy of their presentation take over what it says today, if it is there. */
async function fillPresentationSnapshots() {
  const present = (column: string) =>
    `(SELECT ${column} FROM product_presentations AS p WHERE p.presentation_id = pos_sale_items.presentation_id)`;
  // The index holds these lines alone, so a start does not read a million others.
  await db.run(
    `CREATE INDEX IF NOT EXISTS ix_pos_sale_items_without_snapshot ON pos_sale_items (item_id) WHERE ${WITHOUT_SNAPSHOT}`,
  );
  await db.run(
    `UPDATE pos_sale_items SET
       presentation_name = COALESCE(presentation_name, ${present('name')}),
       presentation_equivalence_units = COALESCE(presentation_equivalence_units, ${present('equivalence_units')}),
       presentation_sale_price = COALESCE(presentation_sale_price, ${present('sale_price')})
     WHERE ${WITHOUT_SNAPSHOT} AND ${present('1')}`,
  );
}
