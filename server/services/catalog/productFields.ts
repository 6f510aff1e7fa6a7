/*
 * Reads the product fields of a form for both creating and updating. Undefined means that a field
 * is left as it is, while null clears it, and the code keeps these two apart throughout. Category
 * and unit are looked up for the company, so a foreign category is refused. The unit also depends
 * on whether the item is a service, for which an update may need the stored product.
 */
import { HttpError } from '../../lib/errors.ts';
import type { FormColumns, RecordOf } from '../../lib/model/types.ts';
import { Category } from '../../model/catalog/category.ts';
import type { Product } from '../../model/catalog/product.ts';
import { findCompanyRecord, requireFound } from '../companyRecords.ts';
import { resolveUnit } from './measurementUnitService.ts';

type Row = RecordOf<typeof Product>;
type PlainField = 'category_id' | 'sku' | 'name' | 'description' | 'cost_price' | 'selling_price' | 'image';

/** Form fields of a product. */
export interface ProductForm extends Partial<Pick<Row, PlainField>> {
  item_type?: unknown;
  inventory_unit_id?: unknown;
  unit?: unknown;
}

/** Reads and checks the fields in the form. Missing ones are undefined. */
export async function readFields(companyId: number, form: ProductForm, stored?: Row) {
  const { category_id, sku, name, description, cost_price, selling_price, image } = form;
  requirePrice('Cost', cost_price);
  requirePrice('Selling', selling_price);
  // Null removes the category and undefined leaves it, so neither is looked up.
  if ((category_id ?? null) !== null) {
    requireFound(await findCompanyRecord(Category, category_id, companyId), 'Category not found');
  }
  // A blank image text becomes null and removes the image. An absent one stays undefined.
  return {
    category_id,
    sku,
    name,
    description,
    cost_price,
    selling_price,
    item_type: readItemType(form.item_type),
    ...(await readUnit(companyId, form, stored)),
    image: image === undefined || String(image).trim() ? image : null,
  } satisfies FormColumns<typeof Product>;
}

export function readItemType(value: unknown): Row['item_type'] | undefined {
  // Other values count as absent, not as errors.
  return value === 'product' || value === 'service' ? value : undefined;
}

function requirePrice(kind: string, price: unknown) {
  // A missing price passes, because `Number(undefined)` is NaN and no comparison with NaN is true.
  if (Number(price) < 0) throw new HttpError(400, `${kind} price must be greater than or equal to 0`);
}

const UNCHANGED_UNIT = { inventory_unit_id: undefined, unit: undefined };

/** Unit in the form. Services may have none, but goods always get one. */
async function readUnit(
  companyId: number,
  { inventory_unit_id, unit, item_type }: ProductForm,
  stored?: Row,
) {
  // The type in the form wins over the stored one, so a product that becomes a service now is
  // already treated as one.
  const isService = (readItemType(item_type) ?? stored?.item_type) === 'service';
  if (isService && !inventory_unit_id && !unit) {
    // Both unit fields are empty here, but an empty text or null was still sent on purpose and
    // clears the unit. Only if all three are undefined does the unit stay.
    const isChanged = [item_type, inventory_unit_id, unit].some(value => value !== undefined);
    return isChanged ? { inventory_unit_id: null, unit: 'servicio' } : UNCHANGED_UNIT;
  }
  // Without `stored` the product is new, so it goes on to `resolveUnit` and gets a unit even if
  // the form names none.
  if (stored && inventory_unit_id === undefined && unit === undefined) return UNCHANGED_UNIT;
  const { unit_id, symbol } = await resolveUnit(companyId, inventory_unit_id, unit);
  // Takes the symbol from the unit found, not the typed text, so that the copy in the product
  // agrees with the key.
  return { inventory_unit_id: unit_id, unit: symbol };
}
