/*
 * Reads and stores reserved quantities, and reads the available totals, for signed-in users with
 * the matching right. No route takes an id, so the order of the paths does not matter.
 */
import { Router } from 'express';
import { ReservedQuantityController } from '../../controllers/catalog/reservedQuantityController.ts';
import { authenticate } from '../../middleware/authenticate.ts';
import { can } from '../../middleware/can.ts';
import { urgentRead } from '../../middleware/readPriority.ts';

export const reservedQuantityRoutes = Router()
  .use(authenticate)
  .get('/', can('reservedQuantity', 'read'), urgentRead, ReservedQuantityController.getReservedQuantities)
  .get(
    '/available',
    can('reservedQuantity', 'read'),
    urgentRead,
    ReservedQuantityController.getAvailableTotals,
  )
  .put('/', can('reservedQuantity', 'update'), ReservedQuantityController.storeReservedQuantities);
