import { Router } from 'express';
import { ReservedQuantityController } from '../../controllers/catalog/reservedQuantityController.ts';
import { authenticate } from '../../middleware/authenticate.ts';
import { can } from '../../middleware/can.ts';

export const reservedQuantityRoutes = Router()
  .use(authenticate)
  .get('/', can('reservedQuantity', 'read'), ReservedQuantityController.getReservedQuantities)
  .put('/', can('reservedQuantity', 'update'), ReservedQuantityController.storeReservedQuantities);
