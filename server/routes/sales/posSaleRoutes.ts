import { type RequestHandler, Router } from 'express';
import { PosSaleController } from '../../controllers/sales/posSaleController.ts';
import { short } from '../../middleware/aside.ts';
import { authenticate } from '../../middleware/authenticate.ts';
import { can } from '../../middleware/can.ts';
import { isShortSale } from '../../services/sales/saleReading.ts';
import { leadingInteger } from '../../utils/pagination.ts';

/** A queue waits for the receipt. */
const shortIfItIs: RequestHandler = async (request, response, next) =>
  (await isShortSale(leadingInteger(request.params.id) ?? 0)) ? short(request, response, next) : next();

export const posSaleRoutes = Router()
  .use(authenticate)
  .get('/', can('posOrders', 'read'), PosSaleController.getAll)
  .get('/:id', can('posOrders', 'read'), shortIfItIs, PosSaleController.getById)
  .post('/', can('posOrders', 'create'), PosSaleController.create)
  .put('/:id', can('posOrders', 'update'), PosSaleController.update)
  .delete('/:id', can('posOrders', 'delete'), PosSaleController.delete)
  .post('/:id/cancel', can('posOrders', 'update'), PosSaleController.cancel);
