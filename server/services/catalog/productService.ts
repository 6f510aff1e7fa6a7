import {
  followingPrice,
  isSameSize,
  keepsOwnPrice,
  type PricedProduct,
} from '../../../shared/presentationPrice.ts';
import { db } from '../../lib/database.ts';
import { HttpError } from '../../lib/errors.ts';
import { above, not } from '../../lib/model/conditions.ts';
import type { RecordOf } from '../../lib/model/types.ts';
import { Inventory } from '../../model/catalog/inventory.ts';
import { MeasurementUnit } from '../../model/catalog/measurementUnit.ts';
import { Product, productsCondition } from '../../model/catalog/product.ts';
import { ProductPresentation } from '../../model/catalog/productPresentation.ts';
import { readKey } from '../../utils/input.ts';
import { leadingInteger } from '../../utils/pagination.ts';
import { findCompanyRecord, requireFound } from '../companyRecords.ts';
import { deleteOrSoftDelete } from '../deletedRecords.ts';
import { exactCodeCondition, findListPage, type ListQuery, searchCondition } from '../listPage.ts';
import { rethrowAsHttpError } from '../rethrowAsHttpError.ts';
import { UNIT_SUMMARY } from './measurementUnitService.ts';
import { type ProductForm, readFields, readItemType } from './productFields.ts';
import { deleteProductImageFile } from './productImages.ts';
import { isInStock } from './stockService.ts';

const WITH_CATEGORY_AND_UNIT = {
  category: { columns: ['category_id', 'name'] },
  inventoryUnit: UNIT_SUMMARY,
} as const;
const WITH_COMPANY_CATEGORY_AND_UNIT = {
  company: { columns: ['company_id', 'name'] },
  ...WITH_CATEGORY_AND_UNIT,
} as const;
/** Columns with the codes that a scanner reads. */
const CODES = ['sku', 'presentations.barcode'];
const PRESENTATION_SUMMARY = {
  columns: ['name', 'equivalence_units', 'has_own_price', 'former_unit_id', 'sale_price', 'is_active'],
} as const;

export function listProducts(companyId: number, query: ListQuery) {
  return findListPage(Product, query, {
    filters: { category_id: query.category_id, item_type: readItemType(query.item_type) },
    searched: ['name', 'description'],
    codes: CODES,
    where: productsCondition(companyId),
    include: { ...WITH_COMPANY_CATEGORY_AND_UNIT, presentations: { columns: ['barcode'] } },
  });
}

/**
 * Products for select fields, by name, restricted to `keys` if given. With a location, only those for sale there.
 */
export async function getAllForDropdown(companyId: number, query: ListQuery, keys?: readonly number[]) {
  const choices = await findChoices(companyId, query, keys);
  const locationId = leadingInteger(query.location_id);
  return locationId === undefined
    ? addBarcodes(choices, companyId)
    : selectSellable(choices, companyId, locationId, keys);
}

type Choice = Awaited<ReturnType<typeof findChoices>>[number];

const findChoices = (companyId: number, query: ListQuery, keys?: readonly number[]) =>
  Product.findAll({
    where: {
      ...productsCondition(companyId),
      product_id: keys,
      category_id: (query.category_id || undefined) as number | undefined,
      item_type: readItemType(query.item_type),
      ...searchCondition(query.search, ['name', ...CODES]),
    },
    first: exactCodeCondition(query.search, CODES),
    columns: [
      'product_id',
      'name',
      'sku',
      'unit',
      'inventory_unit_id',
      'item_type',
      'cost_price',
      'selling_price',
      'category_id',
      'image',
      'created_at',
    ],
    include: WITH_CATEGORY_AND_UNIT,
    order: { name: 'asc', product_id: 'asc' },
  });

/**
 * Adds the barcodes of single inventory units, and the packages that have one. They are separate, because a box would
 * count as one unit where a quantity of the product is typed.
 */
async function addBarcodes(choices: readonly Choice[], company_id: number) {
  const where = { company_id, is_active: true, barcode: not(null) };
  const columns = ['product_id', 'name', 'equivalence_units', 'barcode'] as const;
  const coded = await ProductPresentation.findAll({ where, columns });
  const units = groupByProduct(coded.filter(row => row.equivalence_units === 1));
  const packages = groupByProduct(coded.filter(row => row.equivalence_units !== 1));
  return choices.map(choice =>
    Object.assign(choice, {
      barcodes: units.get(choice.product_id)?.map(({ barcode }) => barcode),
      packages: packages.get(choice.product_id),
    }),
  );
}

const groupByProduct = <Row extends { product_id: number }>(rows: readonly Row[]) =>
  Map.groupBy(rows, row => row.product_id);

/** Services, and products in stock at the location with their quantities and presentations. */
async function selectSellable(
  choices: readonly Choice[],
  companyId: number,
  locationId: number,
  keys?: readonly number[],
) {
  const stock = await findStockAt(locationId, keys);
  const offered = await findActivePresentations(companyId, keys);
  return choices.flatMap(choice => {
    if (choice.item_type === 'service') return choice;
    const available_quantity = stock.get(choice.product_id);
    if (!available_quantity) return [];
    const presentations = offered.get(choice.product_id);
    // Clients of earlier versions read only `has_presentations`, and then request the presentations.
    return Object.assign(choice, {
      available_quantity,
      presentations,
      has_presentations: presentations && true,
    });
  });
}

/** Active presentations by product, the default one first. */
async function findActivePresentations(company_id: number, product_id?: readonly number[]) {
  const rows = await ProductPresentation.findAll({
    where: { company_id, product_id, is_active: true },
    columns: [
      'product_id',
      'presentation_id',
      'name',
      'equivalence_units',
      'sale_price',
      'barcode',
      'allows_decimal_quantity',
      'quantity_step',
    ],
    include: { presentationUnit: UNIT_SUMMARY },
    order: { is_default: 'desc', presentation_id: 'asc' },
  });
  return groupByProduct(rows);
}

/** Quantities by product, for products in stock at the location. */
async function findStockAt(location_id: number, product_id?: readonly number[]) {
  const where = { location_id, product_id, quantity: above(0) };
  const rows = await Inventory.findAll({ where, columns: ['product_id', 'quantity'] });
  return new Map(rows.map(({ product_id, quantity }) => [product_id, quantity]));
}

export async function getProduct(companyId: number, id: unknown) {
  const where = { ...productsCondition(companyId), product_id: readKey(id) ?? 0 };
  const include = { ...WITH_COMPANY_CATEGORY_AND_UNIT, presentations: PRESENTATION_SUMMARY };
  return requireFound(await Product.findOne({ where, include }), 'Product not found');
}

/** True if goods of the product are left, so that it can neither be deleted nor become a service. */
export async function isProductInStock(companyId: number, id: unknown) {
  const { product_id } = await requireProduct(companyId, id);
  return isInStock({ product_id }, companyId);
}

/**
 * The product without related records. With `lock`, it and its presentations stay unchanged until the transaction ends.
 */
export async function requireProduct(companyId: number, id: unknown, { lock = false } = {}) {
  return requireFound(await findCompanyRecord(Product, id, companyId, { lock }), 'Product not found');
}

export async function createProduct(companyId: number, form: ProductForm) {
  const { name } = form;
  if (!name) throw new HttpError(400, 'Company ID and product name are required');
  const fields = await readFields(companyId, form);
  return Product.create({ ...fields, name, company_id: companyId }).catch(rethrowAsHttpError);
}

export async function updateProduct(companyId: number, id: unknown, form: ProductForm) {
  const product = await requireProduct(companyId, id, { lock: true });
  const before = { ...product };
  const changes = await readFields(companyId, form, product);
  // The stock of a service appears in no list.
  if (changes.item_type === 'service' && (await isInStock({ product_id: product.product_id }, companyId))) {
    throw new HttpError(409, 'A product that is in stock cannot become a service');
  }
  await product.save(changes).catch(rethrowAsHttpError);
  await updatePresentations(before, product);
  if (product.image !== before.image) await db.afterCommit(() => deleteProductImageFile(before.image));
  return { record: product, changes };
}

/** Updates the prices that follow that of the product, or notes the unit to which the presentations still refer. */
async function updatePresentations(before: PricedProduct, product: RecordOf<typeof Product>) {
  const { product_id, inventory_unit_id } = product;
  const presentations = await ProductPresentation.findAll({ where: { product_id } });
  const unitOf = ({ former_unit_id }: (typeof presentations)[number]) =>
    former_unit_id ?? before.inventory_unit_id;
  const unit_id = [inventory_unit_id, ...presentations.map(unitOf)].filter(id => id !== null);
  const units = await MeasurementUnit.findAll({ where: { unit_id } });
  for (const presentation of presentations) {
    const unitId = unitOf(presentation);
    const changes = {
      sale_price: followingPrice(presentation, before, product, units),
      has_own_price: keepsOwnPrice(presentation, before),
      former_unit_id: isSameSize(unitId, inventory_unit_id, units) ? null : unitId,
    };
    await presentation.save(changes).catch(rethrowAsHttpError);
  }
}

/**
 * Deletes a product that is not in stock. If other records refer to it, it is only marked as deleted and keeps its name
 * and image for them, but its SKU becomes available.
 */
export async function deleteProduct(companyId: number, id: unknown) {
  const { product_id, name, sku, image } = await requireProduct(companyId, id, { lock: true });
  if (await isInStock({ product_id }, companyId)) {
    throw new HttpError(409, 'A product that is in stock cannot be deleted');
  }
  await deleteOrSoftDelete(Product, product_id, companyId, { sku: null });
  await db.afterCommit(() => deleteProductImageFile(image));
  return { product_id, name, sku };
}
