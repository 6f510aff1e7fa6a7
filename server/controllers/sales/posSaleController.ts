/*
 * Handles point-of-sale sales, from listing and creating to changing, cancelling and deleting
 * them. Input is checked and normalized here first, then passed to the sale services together with
 * the acting user or company. `recordController` builds the standard endpoints from these
 * functions. Cancelling is a separate handler that checks a right before it acts and records its
 * activity itself.
 */
import type { Request } from 'express';
import { HttpError } from '../../lib/errors.ts';
import { ActivityTrack } from '../../services/activityService.ts';
import { createSale } from '../../services/sales/cashSaleService.ts';
import type { SaleForm } from '../../services/sales/posSaleService.ts';
import { readSaleUpdate } from '../../services/sales/readSaleUpdate.ts';
import { cancelSale, deleteSale, updateSale } from '../../services/sales/saleChanges.ts';
import { getSaleById, listSales } from '../../services/sales/saleReading.ts';
import { requireMayCancel } from '../../services/terminals/saleRights.ts';
import { ENUMS } from '../../utils/constants.ts';
import { leadingInteger } from '../../utils/pagination.ts';
import { failureTexts, handler, requireCompany, requireCompanyUser } from '../handler.ts';
import { recordController } from '../recordController.ts';

function requireSaleId({ params }: Request): number {
  const saleId = leadingInteger(params.id);
  // Compares with undefined and not for truthiness, so 0 passes as a number and the lookup has to
  // deal with it.
  if (saleId === undefined) throw new HttpError(400, 'Valid sale ID is required');
  return saleId;
}

/**
 * Distinguishes three cases: an empty value means not given and yields undefined, a listed word is
 * returned, and anything else gives status 400 with the allowed words.
 */
function readEnumValue<Word>(value: unknown, words: readonly Word[], name: string): Word | undefined {
  if (!value) return undefined;
  // Returns the list's own entry, which gives the untyped input the type `Word` without a cast.
  // The match is exact, including case.
  const word = words.find(each => each === value);
  if (!word) throw new HttpError(400, `Invalid ${name}. Must be ${words.join(' or ')}`);
  return word;
}

/**
 * Both keys are present in the result even when their values are undefined, which matters where it
 * is spread over a body.
 */
const readStatuses = ({ payment_status, status }: Request['body']) => ({
  payment_status: readEnumValue(payment_status, ENUMS.POS_PAYMENT_STATUS, 'payment status'),
  status: readEnumValue(status, ENUMS.POS_SALE_STATUS, 'status'),
});

const isFilled = (list: unknown) => Array.isArray(list) && list.length > 0;

/** Reads and checks a new sale. Without a list of payments, the total is paid with `payment_method_id`. */
function readNewSale({ body }: Request): SaleForm {
  const { location_id, payment_method_id, payments, total_amount, saleItems } = body;
  if (!location_id) throw new HttpError(400, 'Location ID is required');
  // Either form of payment is enough. An empty list counts as none, so it needs
  // `payment_method_id` beside it.
  if (!payment_method_id && !isFilled(payments)) {
    throw new HttpError(400, 'Payment information is required');
  }
  if (!isFilled(saleItems)) throw new HttpError(400, 'At least one sale item is required');
  // The order matters: the checked statuses and payments must overwrite the raw ones from the
  // body. With method 3, a total of 50 and no list, `payments` becomes one entry of method 3 and
  // amount 50. If both forms are sent, the list wins.
  return {
    ...body,
    ...readStatuses(body),
    payments: isFilled(payments) ? payments : [{ payment_method_id, amount: total_amount }],
  };
}

/**
 * Some keys under `statuses` are just the beginning of a message, such as `Quantity for "`,
 * because the rest varies. They must stay in step with the wording of the services' errors.
 */
export const PosSaleController = {
  ...recordController({
    name: 'POS sale',
    key: 'sale_id',
    list: request => listSales(requireCompany(request), request.query),
    get: request => getSaleById(requireSaleId(request), requireCompany(request)),
    // Arguments are evaluated from left to right, so an incomplete form is reported before a
    // missing company.
    create: request => createSale(readNewSale(request), requireCompanyUser(request)),
    async update(request) {
      const saleId = requireSaleId(request);
      const { body } = request;
      // An invalid status throws here, before `updateSale` has changed anything.
      const wanted = readSaleUpdate(body, readStatuses(body));
      const { sale, changed } = await updateSale(saleId, wanted, requireCompanyUser(request));
      // The invoice number identifies the sale in the list of changes. `changed` is spread last,
      // so a new invoice number in it would take precedence.
      const changes = { invoice_number: sale.invoice_number, ...changed };
      return { record: sale, changes };
    },
    async delete(request) {
      const seller = requireCompanyUser(request);
      // Read before deletion, because the record is returned afterwards and `describeDeleted`
      // needs its invoice number. The lookup also receives the seller's company.
      const sale = await getSaleById(requireSaleId(request), seller.company_id);
      await deleteSale(sale.sale_id, seller);
      return sale;
    },
    describeCreated: ({ invoice_number, total_amount }) => ({ invoice_number, total_amount }),
    describeDeleted: ({ invoice_number }) => ({ invoice_number }),
    statuses: {
      create: {
        'Product not found': 500,
        Presentation: 500,
        'Quantity for "': 500,
        'Payment method not found': 500,
      },
      update: {
        'Presentation "': 500,
        'Quantity for "': 500,
        'No se puede editar una cuenta fiada liquidada. Anula la venta o registra un ajuste.': 500,
      },
    },
  }),

  cancel: handler(failureTexts('cancel POS sale', 'cancelling POS sale'), async request => {
    const saleId = requireSaleId(request);
    // Must stay before `cancelSale`. Its result is not used, so it can stop the request only by
    // throwing.
    requireMayCancel(request.user);
    const seller = requireCompanyUser(request);
    const sale = await cancelSale(saleId, request.body, seller);
    const description = { action: 'cancelled', invoice_number: sale.invoice_number };
    const { user_id: userId, company_id: companyId } = seller;
    // Comes after the cancellation, so a failed attempt leaves no entry saying that the sale was
    // cancelled.
    await ActivityTrack.updated('pos_sale', saleId, { userId, companyId, description });
    return { message: 'POS sale cancelled successfully', data: sale };
  }),
};
