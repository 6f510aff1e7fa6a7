import { db } from '../../lib/database.ts';
import { HttpError } from '../../lib/errors.ts';
import { Client } from '../../model/client.ts';
import { Location } from '../../model/location.ts';
import { PosSale } from '../../model/posSale.ts';
import { PosSaleItem } from '../../model/posSaleItem.ts';
import { PosTerminal } from '../../model/posTerminal.ts';
import { User } from '../../model/user.ts';
import { roundMoney } from '../../utils/amounts.ts';
import { normalizeBusinessDateTime } from '../../utils/businessTime.ts';
import { readText } from '../../utils/input.ts';
import { requireOwn } from '../ownRecords.ts';
import { buildSaleItemsData, readAmount, type SaleLine } from './saleLines.ts';
import { generateInvoiceNumber } from './saleNumber.ts';
import {
  insertPayments,
  normalizePayments,
  type SalePayment,
  validatePaymentMethods,
} from './salePayments.ts';
import { applyInventoryForSale, saleShouldApplyInventory, validateStock } from './saleStock.ts';

export type SaleStatus = 'COMPLETED' | 'CANCELLED' | 'PENDING';
export type PaymentStatus = 'PAID' | 'PENDING';

/** What a request says of a sale. Its totals are not read: the lines tell them. */
export interface SaleForm {
  location_id?: unknown;
  terminal_id?: unknown;
  client_id?: unknown;
  cashier_id?: unknown;
  sale_date?: unknown;
  discount?: unknown;
  tax?: unknown;
  payment_method_id?: unknown;
  payments?: unknown;
  payment_status?: PaymentStatus | undefined;
  status?: SaleStatus | undefined;
  notes?: unknown;
  saleItems?: unknown;
}

/** Who sells, and for which company. */
export interface Seller {
  companyId: number;
  userId: number;
}

/** Finds the payments of a sale once its total is known. */
type Cashier = (total: number) => Promise<SalePayment[]>;

/** Stores a sale with its lines and payments, and takes its stock. */
export function createSale(form: SaleForm, seller: Seller, collect: Cashier = collectFrom(form, seller)) {
  const { companyId, userId } = seller;
  const { status = 'COMPLETED', payment_status = 'PAID' } = form;
  return db.transaction(async () => {
    const place = await requireSalePlace(form, companyId);
    const lines = await buildSaleItemsData(companyId, form.saleItems);
    if (saleShouldApplyInventory({ status })) await validateStock(lines, place.location_id);
    const totals = calculateSaleTotals(lines, form);
    const payments = payment_status === 'PENDING' ? [] : await collect(totals.total_amount);

    const sale_date = normalizeBusinessDateTime(readText(form.sale_date));
    const sale = await PosSale.create({
      ...place,
      ...totals,
      company_id: companyId,
      invoice_number: await generateInvoiceNumber(),
      sale_date,
      payment_method_id: payments[0]?.payment_method_id ?? null,
      payment_status,
      status,
      notes: readText(form.notes) || null,
    });
    const { sale_id, location_id } = sale;
    await PosSaleItem.createMany(lines.map(line => ({ ...line, sale_id })));
    await insertPayments(sale_id, payments);
    if (saleShouldApplyInventory(sale)) {
      await applyInventoryForSale(lines, { sale_id, location_id, userId, movementDate: sale_date });
    }
    return sale;
  });
}

/** The payments that the request itself lists. */
function collectFrom(form: SaleForm, { companyId }: Seller): Cashier {
  return async total => {
    const payments = normalizePayments(form.payments, form.payment_method_id, total);
    await validatePaymentMethods(companyId, payments);
    return payments;
  };
}

/** Where, by whom and to whom is sold: all of it the company's own. */
async function requireSalePlace(form: SaleForm, companyId: number) {
  if (!form.location_id) throw new HttpError(400, 'Location ID is required');
  if (!form.cashier_id) throw new HttpError(400, 'Cashier ID is required');
  const { location_id } = await requireOwn(Location, form.location_id, companyId, 'Location not found');
  const { user_id } = await requireOwn(User, form.cashier_id, companyId, 'Cashier not found');
  return { location_id, cashier_id: user_id, ...(await requireSaleParties(form, companyId)) };
}

/** The terminal and the client, neither of which a sale needs. */
export async function requireSaleParties({ terminal_id, client_id }: SaleForm, companyId: number) {
  const terminal = terminal_id
    ? await requireOwn(PosTerminal, terminal_id, companyId, 'POS terminal not found')
    : undefined;
  const client = client_id ? await requireOwn(Client, client_id, companyId, 'Client not found') : undefined;
  return { terminal_id: terminal?.terminal_id ?? null, client_id: client?.client_id ?? null };
}

type Amounts = Pick<SaleLine, 'quantity' | 'unit_price' | 'discount' | 'tax'>;

/** Adds the lines up as they are and rounds once, as the sale screen does. */
export function calculateSaleTotals(lines: readonly Amounts[], sale: { discount?: unknown; tax?: unknown }) {
  const sum = (amountOf: (line: Amounts) => number) =>
    lines.reduce((total, line) => total + amountOf(line), 0);
  const subtotal = sum(line => line.quantity * line.unit_price);
  const discount = sum(line => line.discount) + readAmount(sale.discount);
  const tax = sum(line => line.tax) + readAmount(sale.tax);
  return {
    subtotal: roundMoney(subtotal),
    discount: roundMoney(discount),
    tax: roundMoney(tax),
    total_amount: roundMoney(subtotal - discount + tax),
  };
}
