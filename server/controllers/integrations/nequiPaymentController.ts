import { validatePayment } from '../../services/integrations/nequiPaymentValidationService.ts';
import { recordOf } from '../../utils/input.ts';
import { answerResult } from './answerResult.ts';

export const NequiPaymentController = {
  validate: answerResult(
    { log: 'Nequi payment validation error:', message: 'No fue posible validar el pago Nequi.' },
    ({ body }) => validatePayment(recordOf(body)),
  ),
};
