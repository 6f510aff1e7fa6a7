/*
 * Passes the request body, converted by `asJsonRecord`, to the payment validation and repeats the
 * result's members beside `data`.
 */
import { validatePayment } from '../../services/integrations/nequiPaymentValidationService.ts';
import { asJsonRecord } from '../../utils/input.ts';
import { integrationHandler } from './integrationHandlers.ts';

export const NequiPaymentController = {
  validate: integrationHandler(
    { log: 'Nequi payment validation error:', message: 'No fue posible validar el pago Nequi.' },
    ({ body }) => validatePayment(asJsonRecord(body)),
  ),
};
