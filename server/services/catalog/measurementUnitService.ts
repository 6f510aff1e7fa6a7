/*
 * Manages the measurement units that a company can use: its own and the global ones, whose
 * `company_id` is null. Both creating and updating pass the form through `normalizePayload`, which
 * fills defaults and refuses bad values, and database errors through `refuseUnit`. Reads by key go
 * through `getAccessibleById`, so a unit of another company looks the same as a missing one.
 * Saving a product uses `resolveUnit` instead, which accepts a key or free text and ends with a
 * fallback unit rather than an error.
 */
import { roundQuantity } from '../../../shared/amounts.ts';
import { HttpError, UniqueViolationError } from '../../lib/errors.ts';
import type { FormColumns } from '../../lib/model/types.ts';
import { MeasurementUnit } from '../../model/catalog/measurementUnit.ts';
import { Product } from '../../model/catalog/product.ts';
import { type JsonRecord, readFlag, readKey, readNumber, readText, trimmedText } from '../../utils/input.ts';
import { requireFound } from '../companyRecords.ts';
import { rethrowAsHttpError } from '../rethrowAsHttpError.ts';
import {
  ensureCompanyUnitsFromExistingProducts,
  ensureDefaultUnits,
  findOrCreateCompanyUnit,
  unitCodeOf,
} from './companyUnits.ts';
import { FALLBACK_UNIT, matchDefaultUnit } from './defaultUnits.ts';

/** Columns of a unit that other records include. */
export const UNIT_SUMMARY = {
  columns: ['unit_id', 'name', 'symbol', 'family', 'allows_decimals', 'precision', 'quantity_step'],
} as const;

/** The units of a company, or the global ones for a user without a company. */
export async function listUnits(companyId: number, includeInactive: boolean) {
  // Has to finish before the query, so that the units it adds are already in the list. A listing
  // can therefore write to the database.
  if (companyId) await ensureCompanyUnitsFromExistingProducts(companyId);
  // An undefined `is_active` leaves the filter out, so active and inactive units are both
  // returned.
  return MeasurementUnit.findAll({
    where: { company_id: companyId || null, is_active: includeInactive ? undefined : true },
    order: { family: 'asc', sort_order: 'asc', name: 'asc' },
  });
}

export function createUnit(companyId: number, form: JsonRecord) {
  // `normalizePayload` throws before there is a promise, so only errors of the insert reach
  // `refuseUnit`.
  return MeasurementUnit.create({ ...normalizePayload(form), company_id: companyId }).catch(refuseUnit);
}

export async function getUnit(companyId: number, id: unknown) {
  return requireFound(await getAccessibleById(id, companyId), 'Unit not found');
}

export async function updateUnit(companyId: number, id: unknown, form: JsonRecord) {
  const unit = await getUnit(companyId, id);
  // `getUnit` also finds global units, which other companies share, so reading one is allowed but
  // changing it is not.
  if (!unit.company_id) throw new HttpError(403, 'Global units cannot be edited here');
  // The old symbol must be copied before `save`, which changes `unit` in place. Afterwards there
  // would be nothing left to compare with.
  const { unit_id, symbol } = unit;
  // The stored values fill the gaps of a partial form. Without them, a form with only a name would
  // be refused for its missing symbol, and `sort_order` would return to 1000. The stored code also
  // takes part, so a new symbol alone does not change the code.
  await unit.save(normalizePayload({ ...unit, ...form })).catch(refuseUnit);
  // Products contain a copy of the symbol, which reports show.
  if (unit.symbol !== symbol) await Product.update({ unit: unit.symbol }, { inventory_unit_id: unit_id });
  return unit;
}

/** Finds the unit of a product by key or text, or creates it. Defaults to pieces. */
export async function resolveUnit(companyId: number, key: unknown, name: unknown) {
  // Runs before the searches below, so that they can find the default units too.
  await ensureDefaultUnits(companyId);
  const text = readText(name)?.trim() ?? '';
  // Each step runs only if the one before found nothing, so a valid key wins over the text. A text
  // that matches neither a stored nor a default unit ends as `FALLBACK_UNIT`.
  return (
    (await getAccessibleById(key, companyId)) ??
    (await findBySymbolOrCode(text, companyId)) ??
    (await findOrCreateCompanyUnit(companyId, matchDefaultUnit(text) ?? FALLBACK_UNIT))
  );
}

/** Condition for the units that a company can use: its own and the global ones. */
const availableTo = (companyId: number) => ({ or: [{ company_id: companyId }, { company_id: null }] });

export function getAccessibleById(id: unknown, companyId: number) {
  // An unreadable key becomes 0, because an undefined one would drop the condition and let any
  // available unit match.
  return MeasurementUnit.findOne({ where: { unit_id: readKey(id) ?? 0, ...availableTo(companyId) } });
}

/** Prefers the company's own units. */
function findBySymbolOrCode(text: string, companyId: number) {
  // Only the code is compared in lower case: "KG" is searched as code "kg", but as symbol or name
  // "KG".
  const named = { or: [{ code: text.toLowerCase() }, { symbol: text }, { name: text }] };
  // Both conditions have the key `or`, so they are joined in an `and` list. Spread into one
  // object, the second would replace the first, and units of other companies would match.
  return MeasurementUnit.findOne({
    where: { and: [availableTo(companyId), named] },
    order: { company_id: 'desc', sort_order: 'asc', unit_id: 'asc' },
  });
}

const FAMILIES = ['count', 'weight', 'volume', 'length', 'surface', 'package', 'other'];
const MAX_DECIMALS = 6;

function normalizePayload(form: JsonRecord) {
  const name = trimmedText(form.name);
  const symbol = trimmedText(form.symbol);
  // The first text that is not empty gives the code: the typed code, then the symbol, then the
  // name.
  const code = unitCodeOf(trimmedText(form.code) || symbol || name);
  const family = (trimmedText(form.family) || 'count').toLowerCase();
  const allows_decimals = readFlag(form.allows_decimals, false);
  // Without a typed precision, units with decimals get 3 and others 0. The result is limited to 0
  // to `MAX_DECIMALS` below, so 9.7 is cut to 9 and stored as 6, and -2 is stored as 0.
  const precision = Math.trunc(readNumber(form.precision) ?? (allows_decimals ? 3 : 0));
  const quantity_step = roundQuantity(readNumber(form.quantity_step) ?? (allows_decimals ? 0.001 : 1));

  requireLength('code', code, 60);
  requireLength('name', name, 120);
  requireLength('symbol', symbol, 20);
  if (!FAMILIES.includes(family)) {
    throw new HttpError(400, `Invalid unit family. Allowed: ${FAMILIES.join(', ')}`);
  }
  // Tests the rounded step, so a positive step that rounds to 0 is refused as well.
  if (quantity_step <= 0) throw new HttpError(400, 'Quantity step must be greater than 0');
  return {
    code,
    name,
    symbol,
    family,
    allows_decimals,
    precision: Math.min(Math.max(precision, 0), MAX_DECIMALS),
    quantity_step,
    is_base: readFlag(form.is_base, false),
    is_active: readFlag(form.is_active, true),
    sort_order: Math.trunc(readNumber(form.sort_order) ?? 1000),
  } satisfies FormColumns<typeof MeasurementUnit>;
}

function requireLength(field: string, text: string, most: number) {
  if (text && text.length <= most) return;
  throw new HttpError(400, `Unit ${field} is required and must be ${most} characters or less`);
}

/**
 * Never returns, so `catch(refuseUnit)` leaves the result type of the promise unchanged.
 */
function refuseUnit(error: unknown): never {
  if (error instanceof UniqueViolationError) throw new HttpError(409, 'A unit with this code already exists');
  rethrowAsHttpError(error);
}
