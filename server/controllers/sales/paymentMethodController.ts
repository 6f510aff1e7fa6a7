import { ActivityTrack } from '../../services/activityService.ts';
import {
  createPaymentMethod,
  deletePaymentMethod,
  getPaymentMethod,
  listAllPaymentMethods,
  listPaymentMethods,
  updatePaymentMethod,
} from '../../services/sales/paymentMethodService.ts';
import { failing, handler, requireCompany } from '../answer.ts';

export const PaymentMethodController = {
  getPaymentMethodsDropdown: handler(
    failing('get payment methods dropdown', 'retrieving payment methods'),
    async request => {
      const { is_active = 'true' } = request.query;
      return {
        message: 'Payment methods retrieved successfully',
        data: await listAllPaymentMethods(requireCompany(request), is_active === 'true'),
      };
    },
  ),

  getAllPaymentMethods: handler(
    failing('get all payment methods', 'retrieving payment methods'),
    async request => ({
      message: 'Payment methods retrieved successfully',
      ...(await listPaymentMethods(request.query, requireCompany(request))),
    }),
  ),

  getPaymentMethodById: handler(
    failing('get payment method by ID', 'retrieving payment method'),
    async request => {
      const { params, user } = request;
      const method = await getPaymentMethod(params.id, requireCompany(request));
      await ActivityTrack.viewed('payment_method', params.id, { userId: user.user_id });
      return { message: 'Payment method retrieved successfully', data: method };
    },
  ),

  createPaymentMethod: handler(failing('create payment method', 'creating payment method'), async request => {
    const method = await createPaymentMethod(request.body, requireCompany(request));
    const { payment_method_id, company_id, name, type, is_active } = method;
    await ActivityTrack.created('payment_method', payment_method_id, {
      userId: request.user.user_id,
      description: { company_id, name, type, is_active },
    });
    return { status: 201, message: 'Payment method created successfully', data: method };
  }),

  updatePaymentMethod: handler(failing('update payment method', 'updating payment method'), async request => {
    const { name, type, is_active } = request.body;
    const method = await updatePaymentMethod(request.params.id, request.body, requireCompany(request));
    await ActivityTrack.updated('payment_method', method.payment_method_id, {
      userId: request.user.user_id,
      description: { name, type, is_active },
    });
    return { message: 'Payment method updated successfully', data: method };
  }),

  deletePaymentMethod: handler(failing('delete payment method', 'deleting payment method'), async request => {
    const { payment_method_id, name } = await deletePaymentMethod(request.params.id, requireCompany(request));
    await ActivityTrack.deleted('payment_method', payment_method_id, {
      userId: request.user.user_id,
      description: { name },
    });
    return { message: 'Payment method deleted successfully' };
  }),
};
