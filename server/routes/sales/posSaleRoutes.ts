import { Router } from 'express';
import { PosSaleController } from '../../controllers/sales/posSaleController.ts';
import { authenticate } from '../../middleware/authenticate.ts';
import { can } from '../../middleware/can.ts';

export const posSaleRoutes = Router()
  .use(authenticate)
  .get('/', can('posOrders', 'read'), PosSaleController.getAllPosSales)
  .get('/:id', can('posOrders', 'read'), PosSaleController.getPosSaleById)
  .post('/', can('posOrders', 'create'), PosSaleController.createPosSale)
  .put('/:id', can('posOrders', 'update'), PosSaleController.updatePosSale)
  .delete('/:id', can('posOrders', 'delete'), PosSaleController.deletePosSale)
  .post('/:id/cancel', can('posOrders', 'update'), PosSaleController.cancelPosSale);
