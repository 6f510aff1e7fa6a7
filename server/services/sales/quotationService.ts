import { amountsBesideLines } from '../../../shared/amounts.ts';
import { HttpError } from '../../lib/errors.ts';
import type { RecordOf } from '../../lib/model/types.ts';
import { Quotation } from '../../model/sales/quotation.ts';
import { QuotationItem } from '../../model/sales/quotationItem.ts';
import type { JsonRecord } from '../../utils/input.ts';
import type { RequestUser } from '../access/requestUser.ts';
import { takeDayNumber } from '../documentNumberService.ts';
import { findOwn, requireFound } from '../ownRecords.ts';
import { refusing } from '../refuse.ts';
import { getTerminalsForDropdown } from '../terminals/posTerminalService.ts';
import { createCashSale } from './cashSaleService.ts';
import { draftSale, type SaleForm } from './posSaleService.ts';
import { calculateTotals, changedTotals, readColumns } from './quotationForm.ts';
import { buildItems, type QuotationLine } from './quotationItems.ts';
import { getQuotation, NO_QUOTATION } from './quotationReading.ts';

export const createQuotation = refusing(async (form: JsonRecord, { company_id, user_id }: RequestUser) => {
  const columns = await readColumns(form, company_id);
  const lines = await buildItems(company_id, form.items);
  const { quotation_id } = await Quotation.create({
    ...columns,
    ...calculateTotals(lines, form),
    company_id,
    quotation_number: await generateQuotationNumber(company_id),
    created_by: user_id,
  });
  await insertLines(quotation_id, lines);
  return getQuotation(quotation_id, company_id);
});

/** "COT-20260310-0007": each company counts its quotations of a business day for itself. */
const generateQuotationNumber = (companyId: number) =>
  takeDayNumber('COT', { table: 'quotations', column: 'quotation_number', companyId });

/** Changes what the form names. A list of lines takes the place of all lines. */
export const updateQuotation = refusing(async (id: unknown, form: JsonRecord, companyId: number) => {
  const quotation = await lockOpen(id, companyId, 'No se puede editar una cotización convertida');
  const { quotation_id } = quotation;
  const columns = await readColumns(form, companyId);
  const lines = Array.isArray(form.items) ? await buildItems(companyId, form.items) : undefined;
  const totals = lines ? calculateTotals(lines, form) : changedTotals(quotation, form);
  await quotation.save({ ...columns, ...totals });
  if (lines) {
    await QuotationItem.destroy({ quotation_id });
    await insertLines(quotation_id, lines);
  }
  return getQuotation(quotation_id, companyId);
});

export async function deleteQuotation(id: unknown, companyId: number): Promise<void> {
  const quotation = await lockOpen(id, companyId, 'No se puede eliminar una cotización convertida');
  await quotation.destroy();
}

/** Sells what was offered, once. What is paid for it goes into the open register. */
export const convertToSale = refusing(async (id: unknown, form: SaleForm, seller: RequestUser) => {
  const quotation = await lockOpen(id, seller.company_id, 'La cotización ya fue convertida');
  if (!form.location_id) throw new HttpError(400, 'Selecciona una ubicación para convertir la cotización');
  const { sale } = await createCashSale(await saleFromQuotation(quotation, form, seller), seller);
  await quotation.save({ status: 'converted', converted_sale_id: sale.sale_id });
  return { quotation: await getQuotation(quotation.quotation_id, seller.company_id), sale };
});

/** Each terminal costs as much as a sale. */
const MOST_TERMINALS = 50;

/** Where an offer can be lent as it stands: the first terminal that the seller reaches whose rights and shelf allow it. */
export async function findPlaceToLend(id: unknown, seller: RequestUser) {
  const quotation = requireFound(await findOwn(Quotation, id, seller.company_id), NO_QUOTATION);
  const terminals = await getTerminalsForDropdown({ status: 'ACTIVE' }, seller);
  const lent = await saleFromQuotation(quotation, {}, seller);
  for (const { location_id, terminal_id } of terminals.slice(0, MOST_TERMINALS)) {
    const place = { location_id, terminal_id };
    if (await isPossible({ ...lent, ...place }, seller)) return place;
  }
  return null;
}

/** Whether nothing speaks against a sale. A database that fails says neither yes nor no. */
async function isPossible(form: SaleForm, seller: RequestUser): Promise<boolean> {
  try {
    await draftSale(form, seller);
    return true;
  } catch (error) {
    if (error instanceof HttpError) return false;
    throw error;
  }
}

/** A sale on credit, unless the form says that it is paid. */
async function saleFromQuotation(
  quotation: RecordOf<typeof Quotation>,
  form: SaleForm,
  { user_id }: RequestUser,
) {
  const { location_id, terminal_id, payment_status, payments, payment_method_id, status, notes } = form;
  const { quotation_id, quotation_number, client_id } = quotation;
  const lines = await QuotationItem.findAll({ where: { quotation_id }, order: { quotation_item_id: 'asc' } });
  return {
    location_id,
    terminal_id,
    client_id,
    cashier_id: user_id,
    ...amountsBesideLines(quotation, lines),
    payment_status: payment_status || 'PENDING',
    payments,
    payment_method_id,
    status,
    notes: notes || `Generada desde cotización ${quotation_number}`,
    saleItems: lines,
  };
}

/** The quotation, which nobody else changes or converts before the transaction ends. */
async function lockOpen(id: unknown, companyId: number, refusal: string) {
  const quotation = requireFound(await findOwn(Quotation, id, companyId, { lock: true }), NO_QUOTATION);
  if (quotation.status === 'converted') throw new HttpError(400, refusal);
  return quotation;
}

function insertLines(quotation_id: number, lines: readonly QuotationLine[]): Promise<void> {
  return QuotationItem.createMany(lines.map(line => ({ ...line, quotation_id })));
}
