/*
 * Lists, creates and updates the funds of a company, and picks the fund that a movement is booked
 * to. Creating and updating both pass their input through readFund, so the same rules for name,
 * description and active state hold for each. The code is set on creation only: readFund does not
 * return it, so an update leaves it as it was.
 */
import { HttpError } from '../../lib/errors.ts';
import type { FormColumns } from '../../lib/model/types.ts';
import { CashFund } from '../../model/cash/cashFund.ts';
import { formatBusinessDateTime } from '../../utils/businessTime.ts';
import { type JsonRecord, normalizeCode, trimmedText } from '../../utils/input.ts';
import { requireCompanyRecord } from '../companyRecords.ts';
import { rethrowAsHttpError } from '../rethrowAsHttpError.ts';
import { ensureOperationalCashDefaults } from './cashDefaults.ts';
import { readIsActive, refuseDuplicateCode, requireActiveRecord } from './codedRecords.ts';

/** The funds with these codes, active ones first. */
export async function listFunds(companyId: number, visibleFundCodes: readonly string[]) {
  await ensureOperationalCashDefaults(companyId);
  return CashFund.findAll({
    where: { company_id: companyId, code: visibleFundCodes },
    order: { is_active: 'desc', fund_id: 'asc' },
  });
}

export async function createFund(companyId: number, form: JsonRecord) {
  await ensureOperationalCashDefaults(companyId);
  const values = readFund(form);
  // The name stands in when the form has no code or an empty one. The cut comes after normalizing,
  // so two long names whose normalized forms share the first 40 characters get the same code.
  const code = normalizeCode(form.code || values.name).slice(0, 40);
  if (!code) throw new HttpError(400, 'El código del fondo es obligatorio');
  return CashFund.create({ ...values, company_id: companyId, code }).catch(
    refuseDuplicateCode('Ya existe un fondo con ese código'),
  );
}

/** Changes the fields in the form. The fund becomes active unless the form says otherwise. */
export async function updateFund(companyId: number, fundId: unknown, form: JsonRecord) {
  const fund = await requireCompanyRecord(CashFund, fundId, companyId, 'Fondo no encontrado');
  // Defaults apply only to undefined, so a field left out keeps its stored value, while a
  // description sent as an empty string gets through and is saved as null.
  const { name = fund.name, description = fund.description, is_active } = form;
  const values = readFund({ name, description, is_active });
  await fund.save({ ...values, updated_at: formatBusinessDateTime() }).catch(rethrowAsHttpError);
  return fund;
}

function readFund({ name, description, is_active }: JsonRecord) {
  const given = trimmedText(name);
  if (!given) throw new HttpError(400, 'El nombre del fondo es obligatorio');
  return {
    name: given,
    description: trimmedText(description) || null,
    is_active: readIsActive(is_active),
  } satisfies FormColumns<typeof CashFund, 'code'>;
}

export const NO_FUND = 'Selecciona un fondo activo para el movimiento';

/** Fund of a movement: the one in the request, or else the default of the category. */
export function resolveOperationalFund(
  companyId: number,
  { fund_id, fund_code }: JsonRecord,
  category?: { default_fund_code: string | null },
) {
  // An empty fund_code also falls back to the category. The default is passed on even when the
  // request has a fund_id, so requireActiveRecord may receive both a key and a code.
  const code = fund_code || category?.default_fund_code;
  return requireActiveRecord(CashFund, companyId, fund_id, code, NO_FUND);
}
