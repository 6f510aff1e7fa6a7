import { Router } from 'express';
import { ReservedQuantityController } from '../../controllers/catalog/reservedQuantityController.ts';
import { urgent } from '../../middleware/aside.ts';
import { authenticate } from '../../middleware/authenticate.ts';
import { can } from '../../middleware/can.ts';

export const reservedQuantityRoutes = Router()
  .use(authenticate)
  .get('/', can('reservedQuantity', 'read'), urgent, ReservedQuantityController.getReservedQuantities)
  .get('/available', can('reservedQuantity', 'read'), urgent, ReservedQuantityController.getAvailableTotals)
  .put('/', can('reservedQuantity', 'update'), ReservedQuantityController.storeReservedQuantities);
