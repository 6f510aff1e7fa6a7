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
import { takeDayNumber } from '../documentNumberService.ts';
import { requireClient, requireOwn } from '../ownRecords.ts';
import { placeOfSale, requireRightAt } from '../terminals/rightAt.ts';
import { LEND, type Place, requireMayCancel, requireTerminalAt } from '../terminals/saleRights.ts';
import { isOnCredit, settledIf } from './saleDebts.ts';
import { buildSaleItemsData, findRestored, readAmount, type SaleLine } from './saleLines.ts';
import { findShelves, moveGoods, planMovements, validateStock } from './saleStock.ts';

export type SaleStatus = 'COMPLETED' | 'CANCELLED' | 'PENDING';
export type PaymentStatus = 'PAID' | 'PENDING';

/** What a request says of a sale. Its totals are not read: the lines tell them. */
export interface SaleForm extends JsonRecord {
  payment_status?: PaymentStatus | undefined;
  status?: SaleStatus | undefined;
}

/** A sale that may be made and costs what it says. Nobody has paid yet, and nothing is stored. */
export async function draftSale(form: SaleForm, seller: RequestUser) {
  const { status = 'COMPLETED', payment_status = 'PAID' } = form;
  const { company_id } = seller;
  const place = await requireSalePlace(form, company_id);
  if (status === 'CANCELLED') requireMayCancel(seller);
  // The till may have moved since its screen was read.
  await requireTerminalAt(place, seller);
  await requireRightAt(placeOfSale(place), isOnCredit({ status, payment_status }) ? LEND : undefined, seller);
  const restored = await findRestored(company_id, form.saleItems);
  const { lines, products } = await buildSaleItemsData(company_id, form.saleItems, restored, []);
  const movements = planMovements('OUT', { ...place, status, saleItems: lines }, products);
  validateStock(movements, await findShelves(products), products);
  return {
    ...place,
    ...calculateSaleTotals(lines, form),
    company_id,
    // The clock of a till may be wrong, and its request may have been on the way for a night.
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
 * Stores a sale with its lines and payments, and takes its stock. What is paid goes into the register that it names.
 * Call it in the transaction of its draft. `numberSale` gives it its number.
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
    ...(isOnCredit(columns) && settledIf(columns, 0, await findCurrency(columns.company_id))),
    invoice_number: `${NUMBERLESS}${randomUUID()}`,
    payment_method_id: payments[0]?.payment_method_id ?? null,
  });
  const { sale_id, sale_date } = sale;
  await insertLines(sale_id, lines);
  await insertPayments(sale_id, received);
  const { user_id: created_by } = seller;
  await moveGoods(movements, products, { reference_id: sale_id, created_by, created_at: sale_date });
  if (session && terminal_id && payments.length > 0) {
    await db.afterCommit(() => recordOperationalSaleDistribution([sale_id], terminal_id, seller));
  }
  return sale;
}

/**
 * "POS-20260310-0007": the sales of a business day are counted together, whatever their company. Until the transaction
 * ends, all other sales wait for the next number, so that this is the last thing that a sale takes.
 */
export async function numberSale(sale: RecordOf<typeof PosSale>): Promise<void> {
  await sale.save({ invoice_number: await takeDayNumber('POS', DOCUMENTS) });
}

/** Stands behind all numbers in their index, where the next one comes as well. */
const NUMBERLESS = 'POS~';

const DOCUMENTS = { table: 'pos_sales', column: 'invoice_number' };

export function insertLines(sale_id: number, lines: readonly SaleLine[]): Promise<void> {
  return PosSaleItem.createMany(lines.map(line => ({ ...line, sale_id })));
}

export interface SalePlace extends Place {
  cashier_id: number;
  client_id: number | null;
}

/**
 * Where, by whom and to whom is sold: all of it the company's own. What a stored sale names already is not tested
 * again, for it may have been deleted since.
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
    requireOwn(model, key, companyId, refusal);
  const client = (key: unknown) => requireClient(key, companyId);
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
