import { Router } from 'express';
import { StockMovementController } from '../../controllers/catalog/stockMovementController.ts';
import { authenticate } from '../../middleware/authenticate.ts';
import { authorizeAt, type FindPlace, namedLocation } from '../../middleware/authorizeAt.ts';
import { allow, can } from '../../middleware/can.ts';
import { shortRead, urgentRead } from '../../middleware/readPriority.ts';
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
  .get('/expiring/by-product', canRead, urgentRead, StockMovementController.getNextExpiries)
  .get(
    '/inventory/:product_id/:location_id',
    canRead,
    shortRead,
    StockMovementController.getInventoryQuantity,
  )
  .get('/transferred/:product_id/:location_id', canRead, StockMovementController.getTransferredLot)
  .post(
    '/',
    stockMovementCreatePermission,
    authorizeAt(adjustmentLocation),
    StockMovementController.createStockMovement,
  );
