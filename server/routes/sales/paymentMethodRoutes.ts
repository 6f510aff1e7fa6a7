import { Router } from 'express';
import { PaymentMethodController } from '../../controllers/sales/paymentMethodController.ts';
import { short } from '../../middleware/aside.ts';
import { authenticate } from '../../middleware/authenticate.ts';
import { can } from '../../middleware/can.ts';

const canRead = can('paymentMethods', 'read');

export const paymentMethodRoutes = Router()
  .use(authenticate)
  .get('/dropdown', canRead, PaymentMethodController.getPaymentMethodsDropdown)
  .get('/', canRead, PaymentMethodController.getAllPaymentMethods)
  .get('/:id', canRead, short, PaymentMethodController.getPaymentMethodById)
  .post('/', can('paymentMethods', 'create'), PaymentMethodController.createPaymentMethod)
  .put('/:id', can('paymentMethods', 'update'), PaymentMethodController.updatePaymentMethod)
  .delete('/:id', can('paymentMethods', 'delete'), PaymentMethodController.deletePaymentMethod);
