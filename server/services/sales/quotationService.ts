import { saleLevelAmounts } from '../../../shared/amounts.ts';
import { HttpError } from '../../lib/errors.ts';
import type { RecordOf } from '../../lib/model/types.ts';
import { Quotation } from '../../model/sales/quotation.ts';
import { QuotationItem } from '../../model/sales/quotationItem.ts';
import type { JsonRecord } from '../../utils/input.ts';
import type { RequestUser } from '../access/requestUser.ts';
import { findCompanyRecord, requireFound } from '../companyRecords.ts';
import { takeDocumentNumber } from '../documentNumberService.ts';
import { withHttpErrors } from '../rethrowAsHttpError.ts';
import { getTerminalsForDropdown } from '../terminals/posTerminalService.ts';
import { createCashSale } from './cashSaleService.ts';
import { draftSale, type SaleForm } from './posSaleService.ts';
import { calculateTotals, changedTotals, readColumns } from './quotationForm.ts';
import { buildItems, type QuotationLine, requireNonNegativeAmounts } from './quotationItems.ts';
import { getQuotation, QUOTATION_NOT_FOUND, versionOf } from './quotationReading.ts';

export const createQuotation = withHttpErrors(
  async (form: JsonRecord, { company_id, user_id }: RequestUser) => {
    const columns = await readColumns(form, company_id);
    const lines = await buildItems(company_id, form.items);
    const { quotation_id } = await Quotation.create({
      ...columns,
      ...calculateTotals(lines, form),
      company_id,
      quotation_number: await generateQuotationNumber(company_id),
      created_by: user_id,
    });
    await insertQuotationLines(quotation_id, lines);
    return getQuotation(quotation_id, company_id);
  },
);

/** Quotation number such as "COT-20260310-0007". Each company has its own sequence per business day. */
const generateQuotationNumber = (companyId: number) =>
  takeDocumentNumber('COT', { table: 'quotations', column: 'quotation_number', companyId });

/**
 * Updates the columns that the form contains. A list of lines replaces all lines. Refused if the quotation no longer has
 * the `version` that the user has seen. Clients of earlier versions do not send it.
 */
export const updateQuotation = withHttpErrors(async (id: unknown, form: JsonRecord, companyId: number) => {
  const quotation = await lockOpenQuotation(id, companyId, 'No se puede editar una cotización convertida');
  const { quotation_id } = quotation;
  requireCurrentVersion(form.version, versionOf(quotation, await findLines(quotation_id)));
  const columns = await readColumns(form, companyId);
  const lines = Array.isArray(form.items) ? await buildItems(companyId, form.items) : undefined;
  const totals = lines ? calculateTotals(lines, form) : changedTotals(quotation, form);
  await quotation.save({ ...columns, ...totals });
  if (lines) {
    await QuotationItem.destroy({ quotation_id });
    await insertQuotationLines(quotation_id, lines);
  }
  return getQuotation(quotation_id, companyId);
});

export async function deleteQuotation(id: unknown, companyId: number): Promise<void> {
  const quotation = await lockOpenQuotation(id, companyId, 'No se puede eliminar una cotización convertida');
  await quotation.destroy();
}

/**
 * Converts a quotation into a sale, once. Payments go into the open register. Like an update, it is refused if the user
 * has seen another `version`.
 */
export const convertToSale = withHttpErrors(async (id: unknown, form: SaleForm, seller: RequestUser) => {
  const quotation = await lockOpenQuotation(id, seller.company_id, 'La cotización ya fue convertida');
  if (!form.location_id) throw new HttpError(400, 'Selecciona una ubicación para convertir la cotización');
  const saleForm = await saleFromQuotation(quotation, form, seller);
  requireCurrentVersion(form.version, versionOf(quotation, saleForm.saleItems));
  // Earlier versions stored negative amounts.
  requireNonNegativeAmounts([quotation, ...saleForm.saleItems]);
  const { sale } = await createCashSale(saleForm, seller);
  await quotation.save({ status: 'converted', converted_sale_id: sale.sale_id });
  return { quotation: await getQuotation(quotation.quotation_id, seller.company_id), sale };
});

/** Limits the work, because checking a terminal costs as much as a sale. */
const MAX_TERMINALS = 50;

/**
 * First terminal at which the seller can sell the quotation unchanged on credit: rights and stock are sufficient. Null
 * if there is none.
 */
export async function findTerminalForCreditSale(id: unknown, seller: RequestUser) {
  const quotation = requireFound(
    await findCompanyRecord(Quotation, id, seller.company_id),
    QUOTATION_NOT_FOUND,
  );
  const terminals = await getTerminalsForDropdown({ status: 'ACTIVE' }, seller);
  const creditSale = await saleFromQuotation(quotation, {}, seller);
  for (const { location_id, terminal_id } of terminals.slice(0, MAX_TERMINALS)) {
    const place = { location_id, terminal_id };
    if (await isSalePossible({ ...creditSale, ...place }, seller)) return place;
  }
  return null;
}

/** True if the sale would be accepted. Errors other than refusals, such as those of the database, are thrown. */
async function isSalePossible(form: SaleForm, seller: RequestUser): Promise<boolean> {
  try {
    await draftSale(form, seller);
    return true;
  } catch (error) {
    if (error instanceof HttpError) return false;
    throw error;
  }
}

/** Sale with the contents of the quotation. It is on credit, unless the form says that it is paid. */
async function saleFromQuotation(
  quotation: RecordOf<typeof Quotation>,
  form: SaleForm,
  { user_id }: RequestUser,
) {
  const { location_id, terminal_id, payment_status, payments, payment_method_id, status, notes } = form;
  const { quotation_id, quotation_number, client_id } = quotation;
  const lines = await findLines(quotation_id);
  return {
    location_id,
    terminal_id,
    client_id,
    cashier_id: user_id,
    ...saleLevelAmounts(quotation, lines),
    payment_status: payment_status || 'PENDING',
    payments,
    payment_method_id,
    status,
    notes: notes || `Generada desde cotización ${quotation_number}`,
    saleItems: lines,
  };
}

/**
 * Locks a quotation that was not converted yet, so that no other request changes or converts it before the transaction
 * ends.
 */
async function lockOpenQuotation(id: unknown, companyId: number, refusal: string) {
  const quotation = requireFound(
    await findCompanyRecord(Quotation, id, companyId, { lock: true }),
    QUOTATION_NOT_FOUND,
  );
  if (quotation.status === 'converted') throw new HttpError(400, refusal);
  return quotation;
}

function requireCurrentVersion(seen: unknown, current: string): void {
  if (seen !== undefined && seen !== current) {
    throw new HttpError(409, 'La cotización cambió. Revisa el cliente y el total.');
  }
}

const findLines = (quotation_id: number) =>
  QuotationItem.findAll({ where: { quotation_id }, order: { quotation_item_id: 'asc' } });

function insertQuotationLines(quotation_id: number, lines: readonly QuotationLine[]): Promise<void> {
  return QuotationItem.createMany(lines.map(line => ({ ...line, quotation_id })));
}
