/*
 * Connects payment method requests to their service, with the company as first argument of each
 * call. `recordController` builds the standard endpoints from the functions given here, and the
 * dropdown endpoint is added beside them with its own handler. Ids, queries and bodies are passed
 * on as received, so checking and converting them is left to the service.
 */
import {
  createPaymentMethod,
  deletePaymentMethod,
  getPaymentMethod,
  getPaymentMethodsForDropdown,
  listPaymentMethods,
  updatePaymentMethod,
} from '../../services/sales/paymentMethodService.ts';
import { failureTexts, handler, requireCompany } from '../handler.ts';
import { recordController } from '../recordController.ts';

/**
 * The spread comes after `getForDropdown`, so a key of that name in the result of
 * `recordController` would replace it.
 */
export const PaymentMethodController = {
  getForDropdown: handler(
    failureTexts('get payment methods dropdown', 'retrieving payment methods'),
    async request => ({
      message: 'Payment methods retrieved successfully',
      data: await getPaymentMethodsForDropdown(requireCompany(request), request.query.is_active),
    }),
  ),
  ...recordController({
    name: 'payment method',
    key: 'payment_method_id',
    list: request => listPaymentMethods(requireCompany(request), request.query),
    get: request => getPaymentMethod(requireCompany(request), request.params.id),
    create: request => createPaymentMethod(requireCompany(request), request.body),
    // The company accompanies the id so that the service can tell whose record is meant; the id
    // comes from the path and could name any record.
    update: request => updatePaymentMethod(requireCompany(request), request.params.id, request.body),
    delete: request => deletePaymentMethod(requireCompany(request), request.params.id),
    // Names the fields one by one, so a field added to payment methods does not appear in the
    // description until it is listed here.
    describeCreated: ({ company_id, name, type, is_active }) => ({ company_id, name, type, is_active }),
    describeDeleted: ({ name }) => ({ name }),
  }),
};
