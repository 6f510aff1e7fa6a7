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
import { StockMovement } from '../model/catalog/stockMovement.ts';
import * as modelRegistry from '../model/index.ts';
import { PosSale } from '../model/sales/posSale.ts';
import { PosSaleItem } from '../model/sales/posSaleItem.ts';
import { PosTerminal } from '../model/sales/posTerminal.ts';
import { formatBusinessDateTime } from '../utils/businessTime.ts';

const ALL = Object.values<AnyModel>(modelRegistry);

/** The condition that leaves out what was deleted, and stays for the records that name it. */
export const notDeleted = ({ definition }: AnyModel) =>
  definition.columns.deleted_at ? { deleted_at: null } : {};

/** Deletes a record. One that others name stays for them, and gives up what a new one may need. */
export async function deleteUnlessNamed(
  model: AnyModel,
  key: number,
  company_id: number,
  freed: object = {},
): Promise<void> {
  const own = { [model.key]: key };
  if (await isNamed(model, key, company_id))
    await model.update({ ...freed, deleted_at: formatBusinessDateTime() }, own);
  else await model.destroy(own);
}

/** What belongs to a company only as a part of something else, whose key it holds, and does not go with it by itself. */
const PARTS: readonly [part: AnyModel, whole: AnyModel][] = [
  [PosSaleItem, PosSale],
  [SalePayment, PosSale],
  [RegisterSessionMethod, RegisterSession],
  [StockMovement, Product],
  [Inventory, Location],
  [PosTerminal, Location],
];

/** With more keys at once, an engine may rather read the whole table. */
const MOST_KEYS = 100;

/** Deletes all that a company has stored. */
export async function deleteRowsOf(company_id: number): Promise<void> {
  for (const [part, { key, table }] of PARTS) {
    const rows = await db.lists(`SELECT ${key} FROM ${table} WHERE company_id = ?`, [company_id]);
    for (let from = 0; from < rows.length; from += MOST_KEYS) {
      await part.destroy({ [key]: rows.slice(from, from + MOST_KEYS).flat() });
    }
  }
  const own = ALL.filter(({ definition }) => definition.columns.company_id);
  // The products that go leave notes for tills.
  for (const model of [...own, CatalogChange]) await model.destroy({ company_id });
}

async function isNamed({ name }: AnyModel, key: number, company_id: number): Promise<boolean> {
  for (const model of ALL) {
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
