/*
 * Offers read-only views of credit accounts. Sign-in and the right to read POS orders are checked
 * once for the whole router, so a route added below these checks inherits both.
 */
import { Router } from 'express';
import { CreditAccountController } from '../../controllers/sales/creditAccountController.ts';
import { authenticate } from '../../middleware/authenticate.ts';
import { can } from '../../middleware/can.ts';
import { urgentRead } from '../../middleware/readPriority.ts';

export const creditAccountRoutes = Router()
  .use(authenticate, can('posOrders', 'read'))
  .get('/', CreditAccountController.list)
  .get('/totals', CreditAccountController.getTotals)
  .get('/history', CreditAccountController.listHistory)
  .get('/registers', CreditAccountController.listRegisters)
  .get('/open/:client', urgentRead, CreditAccountController.listOpen);
