import { Router } from 'express';
import { StockMovementController } from '../../controllers/catalog/stockMovementController.ts';
import { short, urgent } from '../../middleware/aside.ts';
import { at, type FindPlace, namedLocation } from '../../middleware/at.ts';
import { authenticate } from '../../middleware/authenticate.ts';
import { allow, can } from '../../middleware/can.ts';
import { hasPermission } from '../../services/access/permissionService.ts';

const canRead = can('stockMovement', 'read');

/** Somebody who may book no other movements may still be allowed to book adjustments. */
const stockMovementCreatePermission = allow(async ({ user, body }) => {
  if (await hasPermission(user, 'stockMovement', 'create')) return true;
  const isAdjustment = String(body.reference_type).toUpperCase() === 'ADJUSTMENT';
  return isAdjustment && hasPermission(user, 'stockMovementAdjustment', 'create');
});

/** Users who may book all movements also take goods to other places. Those who only adjust the stock do so where they work. */
const adjustedPlace: FindPlace = async request =>
  (await hasPermission(request.user, 'stockMovement', 'create')) ? undefined : namedLocation(request);

export const stockMovementRoutes = Router()
  .use(authenticate)
  .get('/', canRead, StockMovementController.getAllStockMovements)
  .get('/expiring', canRead, StockMovementController.getExpiringLots)
  .get('/expiring/by-product', canRead, urgent, StockMovementController.getNextExpiries)
  .get('/inventory/:product_id/:location_id', canRead, short, StockMovementController.getInventoryQuantity)
  .post('/', stockMovementCreatePermission, at(adjustedPlace), StockMovementController.createStockMovement);
