/*
 * Routes requests for POS sales through up to three checks: sign-in, the right to the action, and
 * the place of the sale. Reading needs only the first two. For changes to an existing sale, the
 * place comes from the stored sale.
 */
import { type RequestHandler, Router } from 'express';
import { PosSaleController } from '../../controllers/sales/posSaleController.ts';
import { authenticate } from '../../middleware/authenticate.ts';
import { authorizeAt, namedPlace, placeOf } from '../../middleware/authorizeAt.ts';
import { can } from '../../middleware/can.ts';
import { shortRead } from '../../middleware/readPriority.ts';
import { PosSale } from '../../model/sales/posSale.ts';
import { isShortSale } from '../../services/sales/saleReading.ts';
import { leadingInteger } from '../../utils/pagination.ts';

/** Reads small sales directly, without the read queue, because customers wait for the receipt. */
const shortForSmallSale: RequestHandler = async (request, response, next) =>
  (await isShortSale(leadingInteger(request.params.id) ?? 0)) ? shortRead(request, response, next) : next();

/**
 * Uses the same `leadingInteger` as `shortForSmallSale`, so both read the id in the path alike.
 */
const atSalePlace = authorizeAt(placeOf(PosSale, leadingInteger));

/**
 * A new sale has no stored record yet, so `create` checks `namedPlace` instead of `atSalePlace`.
 * Cancelling needs the right to update, not to delete.
 */
export const posSaleRoutes = Router()
  .use(authenticate)
  .get('/', can('posOrders', 'read'), PosSaleController.getAll)
  .get('/:id', can('posOrders', 'read'), shortForSmallSale, PosSaleController.getById)
  .post('/', can('posOrders', 'create'), authorizeAt(namedPlace), PosSaleController.create)
  .put('/:id', can('posOrders', 'update'), atSalePlace, PosSaleController.update)
  .delete('/:id', can('posOrders', 'delete'), atSalePlace, PosSaleController.delete)
  .post('/:id/cancel', can('posOrders', 'update'), atSalePlace, PosSaleController.cancel);
