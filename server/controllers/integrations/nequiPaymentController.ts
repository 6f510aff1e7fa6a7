import { validatePayment } from '../../services/integrations/nequiPaymentValidationService.ts';
import { recordOf } from '../../utils/input.ts';
import { answerResult } from './answerResult.ts';

export const NequiPaymentController = {
  validate: answerResult(({ body }) => validatePayment(recordOf(body)), {
    log: 'Nequi payment validation error:',
    message: 'No fue posible validar el pago Nequi.',
  }),
};
