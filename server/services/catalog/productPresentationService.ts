/*
 * Reads and saves the presentations of a product, such as packages with their own size and price.
 * Single and bulk saves take the same path: `lockPresentations` locks the product and loads what
 * is stored, the form is normalized and gets its unit, names are compared, and `store` writes the
 * row. The object from `lockPresentations` is shared by these steps and must be loaded first,
 * since checks and updates use its rows. The lock lasts only as long as the surrounding
 * transaction, so the saving functions need to run inside one.
 */
import { storedSize } from '../../../shared/packages.ts';
import { isProposedPrice } from '../../../shared/presentationPrice.ts';
import { HttpError } from '../../lib/errors.ts';
import { not } from '../../lib/model/conditions.ts';
import { MeasurementUnit } from '../../model/catalog/measurementUnit.ts';
import { productsCondition } from '../../model/catalog/product.ts';
import { ProductPresentation } from '../../model/catalog/productPresentation.ts';
import { readKey, readNumber } from '../../utils/input.ts';
import { requireFound } from '../companyRecords.ts';
import { rethrowAsHttpError } from '../rethrowAsHttpError.ts';
import { UNIT_SUMMARY } from './measurementUnitService.ts';
import {
  ensureNoDuplicateNames,
  normalizePresentationPayload,
  type PresentationForm,
  type PresentationItem,
  withUnit,
} from './presentationForm.ts';
import { requireProduct } from './productService.ts';

/** All presentations of a product, the default one first. */
export async function getByProduct(company_id: number, productId: unknown) {
  // Refuses a product that the company does not have, instead of returning an empty list.
  const { product_id } = await requireProduct(company_id, productId);
  return ProductPresentation.findAll({
    where: { company_id, product_id },
    include: { presentationUnit: UNIT_SUMMARY },
    order: { is_default: 'desc', presentation_id: 'asc' },
  });
}

export async function getPresentation(companyId: number, id: unknown) {
  // The company is checked through the product of the presentation, so the key alone is not enough
  // to reach it.
  const where = { presentation_id: readKey(id) ?? 0, 'product.and': [productsCondition(companyId)] };
  return requireFound(await ProductPresentation.findOne({ where }), 'Presentation not found');
}

export async function createPresentation(companyId: number, form: PresentationForm) {
  requireTarget(companyId, form.product_id);
  return saveOne(companyId, form.product_id, form);
}

/** Changes the fields in the form, but not the product. */
export async function updatePresentation(companyId: number, id: unknown, form: PresentationForm) {
  const { presentation_id, product_id } = await getPresentation(companyId, id);
  // The product comes from the stored row, so a `product_id` in the form has no effect.
  return saveOne(companyId, product_id, form, presentation_id);
}

export async function removePresentation(companyId: number, id: unknown) {
  // Finding it first is what limits the deletion to presentations of this company.
  const presentation = await getPresentation(companyId, id);
  await presentation.destroy();
}

/** Replaces all presentations of the product. */
export async function bulkSave(companyId: number, productId: unknown, forms: unknown) {
  requireTarget(companyId, productId);
  if (!Array.isArray(forms) || forms.length === 0) {
    throw new HttpError(400, 'At least one presentation is required');
  }
  const present = await lockPresentations(companyId, productId);
  // Every form is checked before anything is deleted. A null entry counts as an empty form and is
  // refused for its missing name.
  const payloads = forms.map(form => normalizePresentationPayload(form ?? {}));
  const items: PresentationItem[] = [];
  for (const payload of payloads) items.push(await withUnit(companyId, payload, true));
  if (items.filter(item => item.is_default).length > 1) {
    throw new HttpError(400, 'Only one presentation can be default');
  }
  ensureNoDuplicateNames(items, present.stored);
  // Items without an id are new and add nothing: ids 4, undefined and 7 give [4, 7].
  const kept = items.flatMap(item => item.presentation_id ?? []);
  // Must come before storing. New rows get their ids only then and are not in `kept`, so a later
  // deletion would remove them again.
  await ProductPresentation.destroy({ ...present.owner, presentation_id: not(kept) });
  // An id that does not belong to this product is refused only in `store`, after the deletion, so
  // the transaction has to be rolled back on an error.
  for (const item of items) await store(item, present);
  return getByProduct(companyId, productId);
}

/** Adds a presentation, or changes the one with `presentation_id`. */
async function saveOne(
  companyId: number,
  productId: unknown,
  form: PresentationForm,
  presentation_id?: number,
) {
  const present = await lockPresentations(companyId, productId);
  // Without an id, when adding, this finds nothing and the form alone is used.
  const changed = present.stored.find(each => each.presentation_id === presentation_id);
  // Stored values fill the gaps, so a form with only a price still passes the check for a name.
  // The id comes last, so that one in the form can neither select another presentation nor turn an
  // addition into a change.
  const payload = normalizePresentationPayload({ ...changed, ...form, presentation_id });
  const item = await withUnit(companyId, payload);
  ensureNoDuplicateNames([item], present.stored);
  const presentation = await store(item, present);
  // Clears the former default after storing, because the id of a new presentation, which must be
  // left out, is not known earlier.
  if (presentation.is_default) {
    const others = { ...present.owner, is_default: true, presentation_id: not(presentation.presentation_id) };
    await ProductPresentation.update({ is_default: false }, others);
  }
  return presentation;
}

function requireTarget(companyId: number, productId: unknown) {
  // A product id of 0 is refused like a missing one.
  if (!readNumber(productId)) throw new HttpError(400, 'product_id is required');
  if (!companyId) throw new HttpError(400, 'company_id is required');
}

/** Presentations of a product with its price and unit, locked until the transaction ends. */
async function lockPresentations(company_id: number, productId: unknown) {
  const { product_id, selling_price, inventory_unit_id } = await requireProduct(company_id, productId, {
    lock: true,
  });
  const owner = { company_id, product_id };
  // Null if the product has no unit, as some services do. `store` passes it on as it is.
  const unit = await MeasurementUnit.findOne({ where: { unit_id: inventory_unit_id ?? 0 } });
  return { owner, selling_price, unit, stored: await ProductPresentation.findAll({ where: owner }) };
}

/** Updates the stored presentation with the item's id, or adds a new one. */
async function store(
  typed: PresentationItem,
  { owner, selling_price, unit, stored }: Awaited<ReturnType<typeof lockPresentations>>,
) {
  // The size is converted first, because the price check and the comparison with the stored size
  // below both need it in its stored form.
  const item = { ...typed, equivalence_units: storedSize(typed.equivalence_units, unit) };
  // A price that equals the proposed one is not marked as the presentation's own.
  const has_own_price = !isProposedPrice(item, selling_price);
  const { presentation_id } = item;
  if (!presentation_id) {
    return ProductPresentation.create({ ...item, ...owner, has_own_price }).catch(rethrowAsHttpError);
  }
  // Searches only the rows of this product, so an id from another product is not found.
  const presentation = requireFound(
    stored.find(each => each.presentation_id === presentation_id),
    `Presentation ${presentation_id} not found for this product`,
  );
  const { equivalence_units, sale_price } = presentation;
  // With 12 units at 30 stored, a new name alone keeps `has_own_price` and `former_unit_id`, which
  // may still refer to an earlier unit. A price of 28 sets both again.
  const isNew = item.equivalence_units !== equivalence_units || item.sale_price !== sale_price;
  // A new size or price refers to the present price and unit of the product.
  const changes = isNew ? { ...item, has_own_price, former_unit_id: null } : item;
  await presentation.save(changes).catch(rethrowAsHttpError);
  return presentation;
}
