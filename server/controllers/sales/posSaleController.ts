import type { Request } from 'express';
import { HttpError } from '../../lib/errors.ts';
import { ActivityTrack } from '../../services/activityService.ts';
import { withInvoiceDue } from '../../services/invoicing/invoicedSales.ts';
import { type CashSaleForm, createSale } from '../../services/sales/cashSaleService.ts';
import { cancelSale, deleteSale, updateSale } from '../../services/sales/saleChanges.ts';
import { getSaleById, listSales } from '../../services/sales/saleReading.ts';
import { requireMayCancel } from '../../services/terminals/saleRights.ts';
import { ENUMS } from '../../utils/constants.ts';
import { leadingInteger } from '../../utils/pagination.ts';
import { failing, handler, requireCompany, sellerOf } from '../answer.ts';

function requireSaleId({ params }: Request): number {
  const saleId = leadingInteger(params.id);
  if (saleId === undefined) throw new HttpError(400, 'Valid sale ID is required');
  return saleId;
}

function readWord<Word>(value: unknown, words: readonly Word[], name: string): Word | undefined {
  if (!value) return undefined;
  const word = words.find(each => each === value);
  if (!word) throw new HttpError(400, `Invalid ${name}. Must be ${words.join(' or ')}`);
  return word;
}

const readStatuses = ({ payment_status, status }: Request['body']) => ({
  payment_status: readWord(payment_status, ENUMS.POS_PAYMENT_STATUS, 'payment status'),
  status: readWord(status, ENUMS.POS_SALE_STATUS, 'status'),
});

const isFilled = (list: unknown) => Array.isArray(list) && list.length > 0;

/** The sale that a request describes. One payment without a list is the total that the request names. */
function readNewSale({ body, user }: Request): CashSaleForm {
  const { location_id, cashier_id, payment_method_id, payments, total_amount, saleItems } = body;
  if (!location_id) throw new HttpError(400, 'Location ID is required');
  if (!payment_method_id && !isFilled(payments)) {
    throw new HttpError(400, 'Payment information is required');
  }
  if (!isFilled(saleItems)) throw new HttpError(400, 'At least one sale item is required');
  const { payment_status, status = payment_status === 'PENDING' ? 'PENDING' : 'COMPLETED' } =
    readStatuses(body);
  return {
    ...body,
    cashier_id: cashier_id || user.user_id,
    payments: isFilled(payments) ? payments : [{ payment_method_id, amount: total_amount }],
    payment_status,
    status,
  };
}

/** What a request can change, beside the two statuses. */
const CHANGEABLE = [
  'location_id',
  'terminal_id',
  'client_id',
  'sale_date',
  'subtotal',
  'discount',
  'tax',
  'total_amount',
  'payment_method_id',
  'payments',
  'notes',
  'saleItems',
  'paid_before',
];

export const PosSaleController = {
  getAllPosSales: handler(failing('get all POS sales', 'retrieving POS sales'), async request => ({
    message: 'POS sales retrieved successfully',
    ...(await listSales(requireCompany(request), request.query)),
  })),

  getPosSaleById: handler(failing('get POS sale by ID', 'retrieving POS sale'), async request => {
    const sale = await getSaleById(requireSaleId(request), requireCompany(request));
    await ActivityTrack.viewed('pos_sale', sale.sale_id, { userId: request.user.user_id });
    return { message: 'POS sale retrieved successfully', data: sale };
  }),

  createPosSale: handler(
    failing('create POS sale', 'creating POS sale', {
      'Product not found': 500,
      Presentation: 500,
      'Quantity for "': 500,
      'Payment method not found': 500,
    }),
    async request => {
      const seller = sellerOf(request);
      const sale = await createSale(readNewSale(request), seller);
      const { sale_id, invoice_number, total_amount } = sale;
      const details = { userId: seller.user_id, description: { invoice_number, total_amount } };
      await ActivityTrack.created('pos_sale', sale_id, details);
      return { status: 201, message: 'POS sale created successfully', data: sale };
    },
  ),

  updatePosSale: handler(
    failing('update POS sale', 'updating POS sale', { 'Presentation "': 500, 'Quantity for "': 500 }),
    async request => {
      const saleId = requireSaleId(request);
      const { body } = request;
      const statuses = readStatuses(body);
      const named = CHANGEABLE.filter(name => name in body).map(name => [name, body[name]]);
      const changes = { ...Object.fromEntries(named), ...statuses };
      const editor = sellerOf(request);
      const { sale, changed } = await updateSale(saleId, changes, editor);
      const description = { invoice_number: sale.invoice_number, ...changed };
      await ActivityTrack.updated('pos_sale', saleId, { userId: editor.user_id, description });
      return { message: 'POS sale updated successfully', data: await withInvoiceDue(sale) };
    },
  ),

  deletePosSale: handler(failing('delete POS sale', 'deleting POS sale'), async request => {
    const saleId = requireSaleId(request);
    const seller = sellerOf(request);
    const { invoice_number } = await getSaleById(saleId, seller.company_id);
    await deleteSale(saleId, seller);
    const details = { userId: seller.user_id, description: { invoice_number } };
    await ActivityTrack.deleted('pos_sale', saleId, details);
    return { message: 'POS sale deleted successfully' };
  }),

  cancelPosSale: handler(failing('cancel POS sale', 'cancelling POS sale'), async request => {
    const saleId = requireSaleId(request);
    requireMayCancel(request.user);
    const seller = sellerOf(request);
    const sale = await cancelSale(saleId, seller);
    const description = { action: 'cancelled', invoice_number: sale.invoice_number };
    await ActivityTrack.updated('pos_sale', saleId, { userId: seller.user_id, description });
    return { message: 'POS sale cancelled successfully', data: await withInvoiceDue(sale) };
  }),
};
