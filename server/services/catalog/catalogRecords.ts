/*
 * Sets up the services for categories, clients, suppliers and locations by handing their models,
 * columns and messages to CatalogRecordService. Three of them also pass a beforeDeletion hook,
 * which the service awaits after it has found and locked the record and before it deletes it. A
 * hook that throws therefore stops the deletion.
 */
import { HttpError } from '../../lib/errors.ts';
import { UserRole } from '../../model/access/userRole.ts';
import { Category } from '../../model/catalog/category.ts';
import { Client } from '../../model/catalog/client.ts';
import { Inventory } from '../../model/catalog/inventory.ts';
import { Location } from '../../model/catalog/location.ts';
import { Product } from '../../model/catalog/product.ts';
import { StockLot } from '../../model/catalog/stockLot.ts';
import { Supplier } from '../../model/catalog/supplier.ts';
import { PosSale } from '../../model/sales/posSale.ts';
import { PosTerminal } from '../../model/sales/posTerminal.ts';
import { withOlderNames } from '../../utils/pagination.ts';
import { notDeleted } from '../deletedRecords.ts';
import { listOpenCredits } from '../sales/creditAccounts.ts';
import { CatalogRecordService } from './catalogRecordService.ts';
import { isInStock } from './stockService.ts';

/**
 * Clients and suppliers share this list, so a column added here can be set by requests for both,
 * and is searched if it holds text.
 */
const CONTACT_FIELDS = ['name', 'contact_name', 'email', 'phone', 'address'];

export const categoryService = new CatalogRecordService({
  one: 'category',
  many: 'categories',
  model: Category,
  fields: ['name', 'description'],
  choiceFields: ['category_id', 'name', 'description'],
  nameMissing: 'Company ID and category name are required',
  beforeDeletion: emptyCategory,
});

async function emptyCategory(category_id: number, company_id: number) {
  // The new values come first and the condition second. The products stay and only lose their
  // category.
  await Product.update({ category_id: null }, { category_id, company_id });
}

export const clientService = new CatalogRecordService({
  one: 'client',
  many: 'clients',
  model: Client,
  fields: CONTACT_FIELDS,
  choiceFields: ['client_id', 'name', 'email', 'phone', 'created_at'],
  nameMissing: 'Company ID and client name are required',
  beforeDeletion: requireNoDebts,
});

async function requireNoDebts(client_id: number, company_id: number) {
  // One open credit is enough to refuse, and nothing has been changed by then.
  const debts = await listOpenCredits(company_id, client_id);
  if (debts.length > 0) throw new HttpError(409, 'A client who owes money cannot be deleted');
}

/**
 * An empty phone is stored as null here. Without a beforeDeletion hook, a supplier is deleted with
 * no check for references.
 */
export const supplierService = new CatalogRecordService({
  one: 'supplier',
  many: 'suppliers',
  model: Supplier,
  fields: CONTACT_FIELDS,
  choiceFields: ['supplier_id', 'name', 'email', 'phone'],
  nameMissing: 'Supplier name is required',
  emptyMeansNone: true,
});

export const locationService = new CatalogRecordService({
  one: 'location',
  many: 'locations',
  model: Location,
  formatPagination: withOlderNames,
  fields: ['name', 'address', 'phone'],
  choiceFields: ['location_id', 'name', 'address'],
  nameMissing: 'Location name is required',
  beforeDeletion: clearLocation,
});

/** Removes the location from users who work there and deletes its empty stock records. Refused while it is in use. */
async function clearLocation(location_id: number, company_id: number) {
  // The checks stop at the first use found. Deleted terminals do not count.
  const isUsed =
    (await PosTerminal.count({ location_id, ...notDeleted(PosTerminal) })) > 0 ||
    // A sale that is being deleted returns its goods to this location.
    (await PosSale.count({ company_id, location_id })) > 0 ||
    (await isInStock({ location_id }, company_id));
  // This must stay ahead of the writes below, so that a refused location keeps its stock records
  // and users.
  if (isUsed) throw new HttpError(409, 'A location that has terminals, stock or sales cannot be deleted');
  // The location alone is enough as a condition, because the service has already found it under
  // this company.
  await Inventory.destroy({ location_id });
  await StockLot.destroy({ location_id });
  await UserRole.update({ location_id: null }, { location_id });
}
