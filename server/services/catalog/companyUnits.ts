import { MeasurementUnit } from '../../model/catalog/measurementUnit.ts';
import { Product } from '../../model/catalog/product.ts';
import { normalizeName } from '../../utils/permissionCatalog.ts';
import { DEFAULT_UNITS, matchDefaultUnit, SEEDED_DEFAULT_UNIT_CODES } from './defaultUnits.ts';

type UnitFields = Omit<Parameters<typeof MeasurementUnit.create>[0], 'company_id'>;

/** Older products have only a text as their unit. */
const WITHOUT_OWN_UNIT = {
  deleted_at: null,
  or: [{ inventory_unit_id: null }, { 'inventoryUnit.company_id': null }],
};

/** Migration that runs at every start and usually has nothing to do. */
export async function ensureCompanyUnitsForAllExistingProducts(): Promise<void> {
  const products = await Product.findAll({ where: WITHOUT_OWN_UNIT, columns: ['company_id'] });
  for (const companyId of new Set(products.map(({ company_id }) => company_id))) {
    await ensureCompanyUnitsFromExistingProducts(companyId);
  }
}

/** Creates units from the texts that older products have instead, and assigns them to these products. */
export async function ensureCompanyUnitsFromExistingProducts(company_id: number): Promise<void> {
  await ensureDefaultUnits(company_id);
  const where = { ...WITHOUT_OWN_UNIT, company_id };
  const products = await Product.findAll({ where, columns: ['unit'] });
  for (const text of new Set(products.map(({ unit }) => unit ?? ''))) {
    const fields = matchDefaultUnit(text) ?? customUnitOf(text);
    if (!fields) continue;
    const { unit_id } = await findOrCreateCompanyUnit(company_id, fields);
    await Product.update({ inventory_unit_id: unit_id }, { ...where, unit: text });
  }
}

/** Creates the units that every company has. */
export async function ensureDefaultUnits(companyId: number): Promise<void> {
  const units = DEFAULT_UNITS.filter(({ code }) => SEEDED_DEFAULT_UNIT_CODES.includes(code));
  for (const unit of units) await findOrCreateCompanyUnit(companyId, unit);
}

/** The company's unit with this code, unchanged if it exists. */
export async function findOrCreateCompanyUnit(company_id: number, unit: UnitFields) {
  const where = { company_id, code: unit.code as string };
  const present = await MeasurementUnit.findOne({ where });
  if (present) return present;
  // A concurrent request may create the same unit.
  await MeasurementUnit.createMany([{ ...unit, company_id }], { skipExisting: true });
  return (await MeasurementUnit.findOne({ where })) as NonNullable<typeof present>;
}

const MAX_SYMBOL_LENGTH = 20;

/** A unit made from a text, if it is short enough to be a symbol. */
function customUnitOf(text: string): UnitFields | undefined {
  const name = text.trim();
  if (!name || name.length > MAX_SYMBOL_LENGTH) return undefined;
  return { code: unitCodeOf(name), name, symbol: name, family: 'other' };
}

export const unitCodeOf = (text: string) => normalizeName(text).replace(/\s+/g, '_');
