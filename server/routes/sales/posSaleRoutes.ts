import { type RequestHandler, Router } from 'express';
import { PosSaleController } from '../../controllers/sales/posSaleController.ts';
import { short } from '../../middleware/aside.ts';
import { at, namedPlace, placeOf } from '../../middleware/at.ts';
import { authenticate } from '../../middleware/authenticate.ts';
import { can } from '../../middleware/can.ts';
import { PosSale } from '../../model/sales/posSale.ts';
import { isShortSale } from '../../services/sales/saleReading.ts';
import { leadingInteger } from '../../utils/pagination.ts';

/** A queue waits for the receipt. */
const shortIfItIs: RequestHandler = async (request, response, next) =>
  (await isShortSale(leadingInteger(request.params.id) ?? 0)) ? short(request, response, next) : next();

const there = at(placeOf(PosSale, leadingInteger));

export const posSaleRoutes = Router()
  .use(authenticate)
  .get('/', can('posOrders', 'read'), PosSaleController.getAll)
  .get('/:id', can('posOrders', 'read'), shortIfItIs, PosSaleController.getById)
  .post('/', can('posOrders', 'create'), at(namedPlace), PosSaleController.create)
  .put('/:id', can('posOrders', 'update'), there, PosSaleController.update)
  .delete('/:id', can('posOrders', 'delete'), there, PosSaleController.delete)
  .post('/:id/cancel', can('posOrders', 'update'), there, PosSaleController.cancel);
