import { ensureCompanyUnitsForAllExistingProducts } from '../services/catalog/companyUnits.ts';
import { assignCompanies } from './assignCompanies.ts';
import { assignFirstSessions } from './assignFirstSessions.ts';
import { assignSessionLocations } from './assignSessionLocations.ts';
import { clearDeletedReferences } from './clearDeletedReferences.ts';
import { copyPresentationsToSaleLines } from './copyPresentationsToSaleLines.ts';
import { decideGrantAccess } from './decideGrantAccess.ts';
import { ensurePosSalePaymentMethodNullable } from './ensurePosSalePaymentMethodNullable.ts';
import { resetUnconfirmedInvoices } from './resetUnconfirmedInvoices.ts';
import { restoreDeletedRecords } from './restoreDeletedRecords.ts';

/**
 * A change of the records that earlier versions have stored. It runs at every start, changes nothing the second time, and
 * is told which columns ("table.column") this start has added.
 */
type Migration = (added: ReadonlySet<string>) => Promise<void>;

const MIGRATIONS: readonly Migration[] = [
  ensureCompanyUnitsForAllExistingProducts,
  ensurePosSalePaymentMethodNullable,
  copyPresentationsToSaleLines,
  assignCompanies,
  assignSessionLocations,
  restoreDeletedRecords,
  clearDeletedReferences,
  resetUnconfirmedInvoices,
  assignFirstSessions,
  decideGrantAccess,
];

/** Runs the migrations that belong to the new columns, in the transaction that adds them. */
export async function migrateRecords(added: ReadonlySet<string>): Promise<void> {
  for (const migrate of MIGRATIONS) await migrate(added);
}

// These run afterwards, in transactions of their own: `databaseBootstrap.ts` has their order.
export { allowRepeatedNames } from './allowRepeatedNames.ts';
export { hasPaymentsToMigrate, migratePayments } from './migratePayments.ts';
export { separateRoles } from './separateRoles.ts';
