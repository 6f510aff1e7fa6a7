/*
 * Answers requests on stock movements, expiring lots and inventory quantities by calling the
 * services and adding a message. The reads take the company from `getCurrentCompanyId`, so they
 * fail with a 403 for a user without one. Creating a movement hands over the whole user instead,
 * which leaves the choice of the company to `createMovement`.
 */
import type { Request } from 'express';
import { listExpiringLots, listNextExpiries } from '../../services/catalog/expiringLots.ts';
import {
  createMovement,
  getInventoryQuantity,
  listMovements,
} from '../../services/catalog/stockMovementService.ts';
import { findTransferredLot } from '../../services/catalog/transferredLot.ts';
import { handler, requireCompany } from '../handler.ts';

/**
 * Evaluated as an argument of the service call, so the check precedes any query of that service.
 */
const getCurrentCompanyId = (request: Request) =>
  requireCompany(request, 'Company context is required to manage stock movements');

/**
 * `listMovements` is the exception among the reads: its result is spread into the response, so it
 * must contain `data` itself and can add `pagination`. The other results are put under `data`, the
 * quantity inside an object of its own. Mind the argument order, too: `getInventoryQuantity` and
 * `findTransferredLot` take the path parameters first and the company second.
 */
export const StockMovementController = {
  getAllStockMovements: handler(
    { log: 'Get stock movements error:', message: 'Error fetching stock movements' },
    async request => ({
      message: 'Stock movements retrieved successfully',
      ...(await listMovements(getCurrentCompanyId(request), request.query)),
    }),
  ),

  getExpiringLots: handler(
    { log: 'Get expiring stock lots error:', message: 'Error fetching expiring stock lots' },
    async request => ({
      message: 'Expiring stock lots retrieved successfully',
      data: await listExpiringLots(getCurrentCompanyId(request), request.query),
    }),
  ),

  getNextExpiries: handler(
    { log: 'Get next expiries error:', message: 'Error fetching expiring stock lots' },
    async request => ({
      message: 'Expiring stock lots retrieved successfully',
      data: await listNextExpiries(getCurrentCompanyId(request), request.query),
    }),
  ),

  getInventoryQuantity: handler(
    {
      log: 'Get inventory quantity error:',
      message: 'Error fetching inventory',
      statuses: { 'Error fetching inventory: ': 500 },
    },
    async request => ({
      message: 'Inventory quantity retrieved successfully',
      data: { quantity: await getInventoryQuantity(request.params, getCurrentCompanyId(request)) },
    }),
  ),

  getTransferredLot: handler(
    { log: 'Get transferred lot error:', message: 'Error fetching the transferred lot' },
    async request => ({
      message: 'Transferred lot retrieved successfully',
      data: await findTransferredLot(request.params, getCurrentCompanyId(request)),
    }),
  ),

  createStockMovement: handler(
    { log: 'Create stock movement error:', message: 'Error creating stock movement' },
    async request => ({
      status: 201,
      message: 'Stock movement created successfully',
      data: await createMovement(request.body, request.user),
    }),
  ),
};
