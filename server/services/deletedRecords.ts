import { db } from '../lib/database.ts';
import type { AnyModel } from '../lib/model/model.ts';
import { indexFor } from '../lib/schema/table.ts';
import { RegisterSession } from '../model/cash/registerSession.ts';
import { RegisterSessionMethod } from '../model/cash/registerSessionMethod.ts';
import { SalePayment } from '../model/cash/salePayment.ts';
import { CatalogChange } from '../model/catalog/catalogChange.ts';
import { Inventory } from '../model/catalog/inventory.ts';
import { Location } from '../model/catalog/location.ts';
import { Product } from '../model/catalog/product.ts';
import { StockLot } from '../model/catalog/stockLot.ts';
import { StockMovement } from '../model/catalog/stockMovement.ts';
import * as modelRegistry from '../model/index.ts';
import { PosSale } from '../model/sales/posSale.ts';
import { PosSaleItem } from '../model/sales/posSaleItem.ts';
import { PosTerminal } from '../model/sales/posTerminal.ts';
import { batchesOf } from '../utils/batchesOf.ts';
import { formatBusinessDateTime } from '../utils/businessTime.ts';

const ALL_MODELS = Object.values<AnyModel>(modelRegistry);

/** Condition that excludes records marked as deleted. */
export const notDeleted = ({ definition }: AnyModel) =>
  definition.columns.deleted_at ? { deleted_at: null } : {};

/**
 * Deletes a record. If other records refer to it, it is only marked as deleted, and `freed` resets unique values so
 * that new records can use them.
 */
export async function deleteOrSoftDelete(
  model: AnyModel,
  key: number,
  company_id: number,
  freed: object = {},
): Promise<void> {
  const own = { [model.key]: key };
  if (await isReferenced(model, key, company_id))
    await model.update({ ...freed, deleted_at: formatBusinessDateTime() }, own);
  else await model.destroy(own);
}

/** Tables without an own `company_id` or cascade, and the table through which their rows belong to a company. */
const DEPENDENT_MODELS: readonly [part: AnyModel, whole: AnyModel][] = [
  [PosSaleItem, PosSale],
  [SalePayment, PosSale],
  [RegisterSessionMethod, RegisterSession],
  [StockMovement, Product],
  [Inventory, Location],
  [StockLot, Location],
  [PosTerminal, Location],
];

/** With more keys, databases may scan the whole table instead of using the index. */
const MAX_KEYS = 100;

/** Deletes all records of a company. */
export async function deleteCompanyRows(company_id: number): Promise<void> {
  for (const [part, { key, table }] of DEPENDENT_MODELS) {
    const rows = await db.selectArrays(`SELECT ${key} FROM ${table} WHERE company_id = ?`, [company_id]);
    for (const keys of batchesOf(rows.flat(), MAX_KEYS)) await part.destroy({ [key]: keys });
  }
  const own = ALL_MODELS.filter(({ definition }) => definition.columns.company_id);
  // Last, because deleting products adds catalog changes.
  for (const model of [...own, CatalogChange]) await model.destroy({ company_id });
}

async function isReferenced({ name }: AnyModel, key: number, company_id: number): Promise<boolean> {
  for (const model of ALL_MODELS) {
    const { columns, indexes } = model.definition;
    for (const [column, { details }] of Object.entries(columns)) {
      const { reference } = details;
      if (reference?.model !== name || reference.rule !== 'keep') continue;
      const isByCompany = indexFor(column, indexes)?.columns[0] === 'company_id';
      const where = { [column]: key, ...(isByCompany && { company_id }) };
      if (await model.findOne({ where, columns: [model.key] })) return true;
    }
  }
  return false;
}
