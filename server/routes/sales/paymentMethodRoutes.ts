/*
 * Serves payment methods through the shared record routes, with the select list at '/dropdown'.
 */
import { PaymentMethodController } from '../../controllers/sales/paymentMethodController.ts';
import { recordRoutes } from '../recordRoutes.ts';

export const paymentMethodRoutes = recordRoutes('paymentMethods', PaymentMethodController, '/dropdown');
