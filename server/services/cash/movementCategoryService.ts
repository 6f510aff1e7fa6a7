/*
 * Lists, creates and updates the movement categories of a company, and finds the one that a
 * movement names. A category can carry a default fund and a default direction, and readRules
 * checks both for new and changed categories alike. The fund is kept as a code rather than a key,
 * so it is looked up within the same company before anything is saved.
 */
import { HttpError } from '../../lib/errors.ts';
import type { FormColumns } from '../../lib/model/types.ts';
import { CashFund } from '../../model/cash/cashFund.ts';
import { CashMovementCategory } from '../../model/cash/cashMovementCategory.ts';
import { formatBusinessDateTime } from '../../utils/businessTime.ts';
import { type JsonRecord, normalizeCode, readText, trimmedText } from '../../utils/input.ts';
import { requireCompanyRecord } from '../companyRecords.ts';
import { rethrowAsHttpError } from '../rethrowAsHttpError.ts';
import { ensureOperationalCashDefaults } from './cashDefaults.ts';
import { readIsActive, refuseDuplicateCode, requireActiveRecord } from './codedRecords.ts';

/** Direction of a movement: into the fund or out of it. */
export type MovementType = 'IN' | 'OUT';

/**
 * Matches whole words in Spanish or English, in upper or lower case: "Entrada" gives IN, but
 * "entradas" gives undefined. Callers decide what an unknown word means; readRules stores null for
 * it.
 */
export function readMovementType(value: unknown): MovementType | undefined {
  const word = readText(value) ?? '';
  if (/^(in|entrada|entry|income)$/i.test(word)) return 'IN';
  return /^(out|salida|exit|expense)$/i.test(word) ? 'OUT' : undefined;
}

/** The company's categories by name, active ones first. */
export async function listMovementCategories(companyId: number) {
  await ensureOperationalCashDefaults(companyId);
  return CashMovementCategory.findAll({
    where: { company_id: companyId },
    order: { is_active: 'desc', name: 'asc' },
  });
}

export async function createMovementCategory(companyId: number, form: JsonRecord) {
  await ensureOperationalCashDefaults(companyId);
  const name = requireName(form.name);
  const code = normalizeCode(form.code || name).slice(0, 60);
  if (!code) throw new HttpError(400, 'El código de la categoría es obligatorio');
  // readRules may still refuse the form here, before a row is written. Its result has neither code
  // nor name, so spreading it last cannot replace the values prepared above.
  const values = { company_id: companyId, code, name, ...(await readRules(companyId, form)) };
  return CashMovementCategory.create(values).catch(
    refuseDuplicateCode('Ya existe una categoría con ese código'),
  );
}

/** Changes the fields in the form. The category becomes active unless the form says otherwise. */
export async function updateMovementCategory(companyId: number, categoryId: unknown, form: JsonRecord) {
  const category = await requireCompanyRecord(
    CashMovementCategory,
    categoryId,
    companyId,
    'Categoría no encontrada',
  );
  const { default_fund_code, default_movement_type } = category;
  // Compares with undefined instead of using ??, so that a null name in the form goes to
  // requireName rather than quietly keeping the old one.
  const name = requireName(form.name === undefined ? category.name : form.name);
  // The form is spread last, so its values win over the stored ones. A form with just a name keeps
  // both defaults, but the stored fund code is checked again, and the update fails if no fund of
  // the company has that code any more.
  const rules = await readRules(companyId, { default_fund_code, default_movement_type, ...form });
  await category.save({ name, ...rules, updated_at: formatBusinessDateTime() }).catch(rethrowAsHttpError);
  return category;
}

function requireName(value: unknown): string {
  const name = trimmedText(value);
  if (!name) throw new HttpError(400, 'El nombre de la categoría es obligatorio');
  return name;
}

async function readRules(companyId: number, form: JsonRecord) {
  const code = normalizeCode(form.default_fund_code) || null;
  // Inactive funds count too, so one can be saved as the default. Whether it can be used is
  // decided when a movement resolves its fund.
  if (code && !(await CashFund.count({ company_id: companyId, code }))) {
    throw new HttpError(400, 'El fondo por defecto de la categoría no existe');
  }
  return {
    default_fund_code: code,
    default_movement_type: readMovementType(form.default_movement_type) ?? null,
    is_active: readIsActive(form.is_active),
  } satisfies FormColumns<typeof CashMovementCategory, 'code' | 'name'>;
}

export const NO_CATEGORY = 'Selecciona una categoría activa para el movimiento';

/** Category of a movement, by key or code. */
export function resolveOperationalCategory(companyId: number, { category_id, category_code }: JsonRecord) {
  return requireActiveRecord(CashMovementCategory, companyId, category_id, category_code, NO_CATEGORY);
}
