import { Router } from 'express';
import { StockMovementController } from '../../controllers/catalog/stockMovementController.ts';
import { short, urgent } from '../../middleware/aside.ts';
import { at, type FindPlace, namedLocation } from '../../middleware/at.ts';
import { authenticate } from '../../middleware/authenticate.ts';
import { allow, can } from '../../middleware/can.ts';
import { hasPermission } from '../../services/access/permissionService.ts';

const canRead = can('stockMovement', 'read');

/** Allows adjustments also with the right to create adjustments only. */
const stockMovementCreatePermission = allow(async ({ user, body }) => {
  if (await hasPermission(user, 'stockMovement', 'create')) return true;
  const isAdjustment = String(body.reference_type).toUpperCase() === 'ADJUSTMENT';
  return isAdjustment && hasPermission(user, 'stockMovementAdjustment', 'create');
});

/**
 * Users with the right to create all movements may use any location, for instance for transfers. For others, who can
 * only adjust stock, access to the location is checked.
 */
const adjustmentLocation: FindPlace = async request =>
  (await hasPermission(request.user, 'stockMovement', 'create')) ? undefined : namedLocation(request);

export const stockMovementRoutes = Router()
  .use(authenticate)
  .get('/', canRead, StockMovementController.getAllStockMovements)
  .get('/expiring', canRead, StockMovementController.getExpiringLots)
  .get('/expiring/by-product', canRead, urgent, StockMovementController.getNextExpiries)
  .get('/inventory/:product_id/:location_id', canRead, short, StockMovementController.getInventoryQuantity)
  .post(
    '/',
    stockMovementCreatePermission,
    at(adjustmentLocation),
    StockMovementController.createStockMovement,
  );
