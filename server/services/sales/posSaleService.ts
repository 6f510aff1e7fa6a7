import { randomUUID } from 'node:crypto';
import { totalsOf } from '../../../shared/amounts.ts';
import { db } from '../../lib/database.ts';
import { HttpError } from '../../lib/errors.ts';
import type { AnyModel } from '../../lib/model/model.ts';
import type { RecordOf } from '../../lib/model/types.ts';
import { User } from '../../model/access/user.ts';
import { Location } from '../../model/catalog/location.ts';
import { PosSale } from '../../model/sales/posSale.ts';
import { PosSaleItem } from '../../model/sales/posSaleItem.ts';
import { PosTerminal } from '../../model/sales/posTerminal.ts';
import { normalizeBusinessDateTime } from '../../utils/businessTime.ts';
import { type JsonRecord, readKey, readText } from '../../utils/input.ts';
import { findCurrency } from '../access/companyService.ts';
import { hasFullAccess } from '../access/permissionService.ts';
import type { RequestUser } from '../access/requestUser.ts';
import { recordOperationalSaleDistribution } from '../cash/saleDistributionService.ts';
import { insertPayments, type SalePayment } from '../cash/salePayments.ts';
import { receiveInSession } from '../cash/sessionPaymentService.ts';
import { requireClient, requireCompanyRecord } from '../companyRecords.ts';
import { takeDocumentNumber } from '../documentNumberService.ts';
import { placeOfSale, requireRightAt } from '../terminals/placeRights.ts';
import {
  type Place,
  requireMayCancel,
  requireTerminalAtLocation,
  SELL_ON_CREDIT,
} from '../terminals/saleRights.ts';
import { findOriginalSale } from './replacedSales.ts';
import { defaultStatusOf, isOnCredit, settledStatusIfPaid } from './saleDebts.ts';
import { buildSaleItemsData, findCancelledLines, readAmount, type SaleLine } from './saleLines.ts';
import { applyStockMovements, findStockLevels, planStockMovements, validateStock } from './saleStock.ts';

export type SaleStatus = 'COMPLETED' | 'CANCELLED' | 'PENDING';
export type PaymentStatus = 'PAID' | 'PENDING';

/** A sale in a request. Its totals are ignored and calculated from the lines. */
export interface SaleForm extends JsonRecord {
  payment_status?: PaymentStatus | undefined;
  status?: SaleStatus | undefined;
}

/** Validates a new sale and calculates its totals. Nothing is paid or stored yet. */
export async function draftSale(form: SaleForm, seller: RequestUser) {
  const payment_status = (readText(form.payment_status) || 'PAID').toUpperCase() as PaymentStatus;
  const status: SaleStatus = form.status || defaultStatusOf(payment_status);
  const { company_id } = seller;
  const place = await requireSalePlace(form, company_id);
  if (status === 'CANCELLED') requireMayCancel(seller);
  // The terminal may have moved to another location since the screen was loaded.
  await requireTerminalAtLocation(place, seller);
  await requireRightAt(
    placeOfSale(place),
    isOnCredit({ status, payment_status }) ? SELL_ON_CREDIT : undefined,
    seller,
  );
  const restored = await findCancelledLines(company_id, form.saleItems);
  const original_sale_id = await findOriginalSale(company_id, form.cancelled_sale, restored);
  const { lines, products } = await buildSaleItemsData(company_id, form.saleItems, restored, []);
  const movements = planStockMovements('OUT', { ...place, status, saleItems: lines }, products);
  validateStock(movements, await findStockLevels(products), products);
  return {
    ...place,
    ...calculateSaleTotals(lines, form),
    company_id,
    original_sale_id,
    // Only administrators can set the date, because the clock of a terminal may be wrong and its request may arrive
    // hours later.
    sale_date: normalizeBusinessDateTime(hasFullAccess(seller) ? readText(form.sale_date) : undefined),
    payment_status,
    status,
    notes: readText(form.notes) || null,
    lines,
    products,
    movements,
  };
}

type SaleDraft = Awaited<ReturnType<typeof draftSale>> &
  Partial<Pick<RecordOf<typeof PosSale>, 'account_id' | 'register_session_id'>>;

/**
 * Stores a drafted sale with its lines and payments, and takes its stock. Payments go into the register session of the
 * draft. Call it in the transaction of the draft, and `assignInvoiceNumber` at its end.
 */
export async function storeSale(
  { lines, products, movements, ...columns }: SaleDraft,
  payments: readonly SalePayment[],
  seller: RequestUser,
) {
  const { register_session_id: session, terminal_id } = columns;
  const received = session ? await receiveInSession(session, payments) : payments;
  const sale = await PosSale.create({
    ...columns,
    ...(isOnCredit(columns) && settledStatusIfPaid(columns, 0, await findCurrency(columns.company_id))),
    invoice_number: `${PROVISIONAL_PREFIX}${randomUUID()}`,
    payment_method_id: payments[0]?.payment_method_id ?? null,
  });
  const { sale_id, sale_date } = sale;
  await insertSaleLines(sale_id, lines);
  await insertPayments(sale_id, received);
  const { user_id: created_by } = seller;
  await applyStockMovements(movements, products, {
    reference_id: sale_id,
    created_by,
    created_at: sale_date,
  });
  if (session && terminal_id && payments.length > 0) {
    await db.afterCommit(() => recordOperationalSaleDistribution([sale_id], terminal_id, seller));
  }
  return sale;
}

/**
 * Assigns the invoice number, such as "POS-20260310-0007". All companies share the sequence of a business day. Other
 * sales wait for the next number until the transaction ends, so call this last.
 */
export async function assignInvoiceNumber(sale: RecordOf<typeof PosSale>): Promise<void> {
  await sale.save({ invoice_number: await takeDocumentNumber('POS', NUMBER_COLUMN) });
}

/**
 * Prefix of provisional numbers. It sorts after all invoice numbers, so that both are inserted at the end of the index.
 */
const PROVISIONAL_PREFIX = 'POS~';

const NUMBER_COLUMN = { table: 'pos_sales', column: 'invoice_number' };

export function insertSaleLines(sale_id: number, lines: readonly SaleLine[]): Promise<void> {
  return PosSaleItem.createMany(lines.map(line => ({ ...line, sale_id })));
}

export interface SalePlace extends Place {
  cashier_id: number;
  client_id: number | null;
}

/**
 * Location, terminal, cashier and client of a sale. Refuses records of other companies. Keys that the stored sale
 * already has are not checked again, because their records may have been deleted since.
 */
export async function requireSalePlace(
  form: SaleForm,
  companyId: number,
  stored?: SalePlace,
): Promise<SalePlace> {
  if (!form.location_id) throw new HttpError(400, 'Location ID is required');
  if (!readKey(form.location_id)) throw new HttpError(400, 'Invalid location provided for sale');
  const own = async (name: keyof SalePlace, require: (key: unknown) => Promise<unknown>) => {
    const key = readKey(form[name]);
    if (!key || key !== stored?.[name]) await require(key);
    return key as number;
  };
  const among = (model: AnyModel, refusal: string) => (key: unknown) =>
    requireCompanyRecord(model, key, companyId, refusal);
  const client = (key: unknown) => requireClient(key, companyId, { known: form.known_client });
  const terminal = among(PosTerminal, 'POS terminal not found');
  return {
    location_id: await own('location_id', among(Location, 'Location not found')),
    cashier_id: await own('cashier_id', among(User, 'Cashier not found')),
    terminal_id: form.terminal_id ? await own('terminal_id', terminal) : null,
    client_id: form.client_id ? await own('client_id', client) : null,
  };
}

export const calculateSaleTotals = (lines: readonly SaleLine[], { discount, tax }: JsonRecord) =>
  totalsOf(lines, { discount: readAmount(discount), tax: readAmount(tax) });
