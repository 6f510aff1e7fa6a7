import { Router } from 'express';
import { ReservedQuantityController } from '../../controllers/catalog/reservedQuantityController.ts';
import { whole } from '../../middleware/aside.ts';
import { authenticate } from '../../middleware/authenticate.ts';
import { can } from '../../middleware/can.ts';

export const reservedQuantityRoutes = Router()
  .use(authenticate)
  .get('/', can('reservedQuantity', 'read'), whole, ReservedQuantityController.getReservedQuantities)
  .get('/available', can('reservedQuantity', 'read'), whole, ReservedQuantityController.getAvailableTotals)
  .put('/', can('reservedQuantity', 'update'), ReservedQuantityController.storeReservedQuantities);
