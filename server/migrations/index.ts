import { ensureCompanyUnitsForAllExistingProducts } from '../services/catalog/companyUnits.ts';
import { assignCompanies } from './assignCompanies.ts';
import { assignFirstSessionsToCycles } from './assignFirstSessionsToCycles.ts';
import { assignSessionLocations } from './assignSessionLocations.ts';
import { clearDeletedReferences } from './clearDeletedReferences.ts';
import { clearStockRests } from './clearStockRests.ts';
import { compareInvoicesWithSales } from './compareInvoicesWithSales.ts';
import { completePartSizes } from './completePartSizes.ts';
import { copyPresentationsToSaleLines } from './copyPresentationsToSaleLines.ts';
import { decideGrantAccess } from './decideGrantAccess.ts';
import { ensurePosSalePaymentMethodNullable } from './ensurePosSalePaymentMethodNullable.ts';
import { markProposedPrices } from './markProposedPrices.ts';
import { recreateDeletedRecords } from './recreateDeletedRecords.ts';
import { resetUnconfirmedInvoices } from './resetUnconfirmedInvoices.ts';

/**
 * Changes records that earlier versions have stored. Runs at every start, so it must not replace what users have
 * entered since the first one. `added` contains the columns ("table.column") that this start has added.
 */
type Migration = (added: ReadonlySet<string>) => Promise<void>;

const MIGRATIONS: readonly Migration[] = [
  ensureCompanyUnitsForAllExistingProducts,
  ensurePosSalePaymentMethodNullable,
  copyPresentationsToSaleLines,
  assignCompanies,
  assignSessionLocations,
  recreateDeletedRecords,
  clearDeletedReferences,
  clearStockRests,
  resetUnconfirmedInvoices,
  compareInvoicesWithSales,
  assignFirstSessionsToCycles,
  decideGrantAccess,
  markProposedPrices,
  completePartSizes,
];

/** Runs the migrations that depend on new columns, in the transaction that adds these. */
export async function migrateRecords(added: ReadonlySet<string>): Promise<void> {
  for (const migrate of MIGRATIONS) await migrate(added);
}

// These run afterwards, in transactions of their own and in the order that `databaseBootstrap.ts` defines.
export { allowRepeatedNames } from './allowRepeatedNames.ts';
export { hasUnfinishedMigration } from './migrateInBatches.ts';
export { migrateLots } from './migrateLots.ts';
export { migratePayments } from './migratePayments.ts';
export { separateRoles } from './separateRoles.ts';
