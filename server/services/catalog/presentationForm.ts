/*
 * Checks the form of a product presentation and prepares it for storing.
 * `normalizePresentationPayload` works on the form alone and leaves null where the unit may supply
 * a default, `withUnit` then looks up the unit and fills these gaps, and `ensureNoDuplicateNames`
 * compares the result with the stored presentations. Nothing is written here.
 */
import { roundQuantity } from '../../../shared/amounts.ts';
import { HttpError } from '../../lib/errors.ts';
import type { FormColumns, RecordOf } from '../../lib/model/types.ts';
import type { ProductPresentation } from '../../model/catalog/productPresentation.ts';
import { readFlag, readNumber, readText } from '../../utils/input.ts';
import { normalizeName } from '../../utils/permissionCatalog.ts';
import { getAccessibleById } from './measurementUnitService.ts';

/** Form fields of a presentation. */
export type PresentationForm = Record<string, unknown>;
export type Presentation = RecordOf<typeof ProductPresentation>;
export type PresentationItem = ReturnType<typeof normalizePresentationPayload>;

/**
 * The whole text must match, in upper or lower case: "Yes" and "1" do, "on" does not.
 */
const TRUE_PATTERN = /^(true|1|yes)$/i;

export function normalizePresentationPayload(form: PresentationForm) {
  const name = readText(form.name) ?? '';
  if (!name) throw new HttpError(400, 'Presentation name is required');
  // Rounded before the check, so a size that rounds to 0 is refused like a missing one.
  const equivalence_units = roundQuantity(readNumber(form.equivalence_units) ?? 0);
  if (equivalence_units <= 0) {
    throw new HttpError(400, `Invalid equivalence_units for presentation "${name}"`);
  }
  // The -1 makes a missing price fail the check below, while a price of 0 is accepted.
  const sale_price = readNumber(form.sale_price) ?? -1;
  if (sale_price < 0) throw new HttpError(400, `Invalid sale_price for presentation "${name}"`);
  // A missing, zero or negative step is no error. It becomes null below, so that `withUnit` can
  // use the step of the unit.
  const quantity_step = roundQuantity(readNumber(form.quantity_step) ?? 0);
  return {
    presentation_id: readNumber(form.presentation_id),
    presentation_unit_id: readNumber(form.presentation_unit_id) ?? null,
    name,
    equivalence_units,
    sale_price,
    barcode: form.barcode ? String(form.barcode) : null,
    is_default: readFlag(form.is_default, false, TRUE_PATTERN),
    is_active: readFlag(form.is_active, true, TRUE_PATTERN),
    allows_decimal_quantity: readFlag(form.allows_decimal_quantity, null, TRUE_PATTERN),
    quantity_step: quantity_step > 0 ? quantity_step : null,
  } satisfies FormColumns<typeof ProductPresentation, 'product_id' | 'has_own_price' | 'former_unit_id'>;
}

/**
 * Adds the unit, if the company can use it, and its defaults for quantities. An unknown unit is ignored, but refused
 * when many presentations are saved at once.
 */
export async function withUnit(companyId: number, item: PresentationItem, isOneOfMany = false) {
  // 0 stands for no unit, which is allowed even when many presentations are saved at once.
  const wanted = item.presentation_unit_id ?? 0;
  const unit = await getAccessibleById(wanted, companyId);
  if (isOneOfMany && wanted > 0 && !unit) throw new HttpError(400, `Presentation unit ${wanted} not found`);
  // Only null takes the default of the unit. A typed false for `allows_decimal_quantity` stays
  // false, even if the unit allows decimals.
  return {
    ...item,
    presentation_unit_id: unit?.unit_id ?? null,
    allows_decimal_quantity: item.allows_decimal_quantity ?? unit?.allows_decimals ?? null,
    quantity_step: item.quantity_step ?? unit?.quantity_step ?? null,
  };
}

/** Names must be unique within the product, ignoring case. */
export function ensureNoDuplicateNames(items: PresentationItem[], stored: Presentation[]) {
  // A set drops repeated names, so it is smaller than the list if two items share one.
  const names = new Set(items.map(({ name }) => normalizeName(name)));
  if (names.size < items.length) {
    throw new HttpError(400, 'There are duplicate presentation names in the request');
  }
  const holders = new Map(stored.map(({ name, presentation_id }) => [normalizeName(name), presentation_id]));
  for (const { name, presentation_id } of items) {
    const holder = holders.get(normalizeName(name));
    // A presentation may keep its own name. If number 5 is stored as "Box", an item with id 5 can
    // be called "BOX", but a new item "box" has no id and is refused.
    if (holder && holder !== presentation_id) {
      throw new HttpError(409, `A presentation with name "${name}" already exists for this product`);
    }
  }
}
