/*
 * Passes payment validation requests to the controller once `authenticate` has let them through,
 * whatever the caller's role.
 */
import { Router } from 'express';
import { NequiPaymentController } from '../../controllers/integrations/nequiPaymentController.ts';
import { authenticate } from '../../middleware/authenticate.ts';

export const nequiPaymentRoutes = Router()
  .use(authenticate)
  .post('/payments/validate', NequiPaymentController.validate);
