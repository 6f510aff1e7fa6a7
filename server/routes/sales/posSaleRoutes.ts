import { Router } from 'express';
import { PosSaleController } from '../../controllers/sales/posSaleController.ts';
import { authenticate } from '../../middleware/authenticate.ts';
import { can } from '../../middleware/can.ts';

export const posSaleRoutes = Router()
  .use(authenticate)
  .get('/', can('posOrders', 'read'), PosSaleController.getAll)
  .get('/:id', can('posOrders', 'read'), PosSaleController.getById)
  .post('/', can('posOrders', 'create'), PosSaleController.create)
  .put('/:id', can('posOrders', 'update'), PosSaleController.update)
  .delete('/:id', can('posOrders', 'delete'), PosSaleController.delete)
  .post('/:id/cancel', can('posOrders', 'update'), PosSaleController.cancel);
