import { ActivityTrack } from '../../services/activityService.ts';
import {
  createPaymentMethod,
  deletePaymentMethod,
  getPaymentMethod,
  listAllPaymentMethods,
  listPaymentMethods,
  updatePaymentMethod,
} from '../../services/sales/paymentMethodService.ts';
import { answer, answerOnce, requireCompany } from '../answer.ts';

export const PaymentMethodController = {
  getPaymentMethodsDropdown: answer(
    async request => {
      const { is_active = 'true' } = request.query;
      return {
        message: 'Payment methods retrieved successfully',
        data: await listAllPaymentMethods(requireCompany(request), is_active === 'true'),
      };
    },
    {
      log: 'Get payment methods dropdown error:',
      message: 'Internal server error while retrieving payment methods',
    },
  ),

  getAllPaymentMethods: answer(
    async request => ({
      message: 'Payment methods retrieved successfully',
      ...(await listPaymentMethods(request.query, requireCompany(request))),
    }),
    {
      log: 'Get all payment methods error:',
      message: 'Internal server error while retrieving payment methods',
    },
  ),

  getPaymentMethodById: answer(
    async request => {
      const { params, user } = request;
      const method = await getPaymentMethod(params.id, requireCompany(request));
      await ActivityTrack.viewed('payment_method', params.id, { userId: user.user_id });
      return { message: 'Payment method retrieved successfully', data: method };
    },
    {
      log: 'Get payment method by ID error:',
      message: 'Internal server error while retrieving payment method',
    },
  ),

  createPaymentMethod: answerOnce(
    async request => {
      const method = await createPaymentMethod(request.body, requireCompany(request));
      const { payment_method_id, company_id, name, type, is_active } = method;
      await ActivityTrack.created('payment_method', payment_method_id, {
        userId: request.user.user_id,
        description: { company_id, name, type, is_active },
      });
      return { status: 201, message: 'Payment method created successfully', data: method };
    },
    { log: 'Create payment method error:', message: 'Internal server error while creating payment method' },
  ),

  updatePaymentMethod: answer(
    async request => {
      const { name, type, is_active } = request.body;
      const method = await updatePaymentMethod(request.params.id, request.body, requireCompany(request));
      await ActivityTrack.updated('payment_method', method.payment_method_id, {
        userId: request.user.user_id,
        description: { name, type, is_active },
      });
      return { message: 'Payment method updated successfully', data: method };
    },
    { log: 'Update payment method error:', message: 'Internal server error while updating payment method' },
  ),

  deletePaymentMethod: answer(
    async request => {
      const { payment_method_id, name } = await deletePaymentMethod(
        request.params.id,
        requireCompany(request),
      );
      await ActivityTrack.deleted('payment_method', payment_method_id, {
        userId: request.user.user_id,
        description: { name },
      });
      return { message: 'Payment method deleted successfully' };
    },
    { log: 'Delete payment method error:', message: 'Internal server error while deleting payment method' },
  ),
};
