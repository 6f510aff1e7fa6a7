/*
 * Reads and stores reserved quantities and reads the available totals for the user's company. Both
 * reads hand the query to the service unparsed, while storing passes on only `reserved_quantities`
 * of the body.
 */
import {
  getAvailableTotals,
  getReservedQuantities,
  updateReservedQuantities,
} from '../../services/catalog/reservedQuantityService.ts';
import { handler, requireCompany } from '../handler.ts';

/**
 * The keys of `statuses` must equal the service's error messages: a reworded "Product not found"
 * would no longer be answered with the 404 set here.
 */
export const ReservedQuantityController = {
  getReservedQuantities: handler(
    { log: 'Get reserved quantities error:', message: 'Failed to fetch reserved quantities' },
    async request => ({
      message: 'Reserved quantities retrieved successfully',
      data: await getReservedQuantities(requireCompany(request), request.query),
    }),
  ),

  getAvailableTotals: handler(
    { log: 'Get available totals error:', message: 'Failed to fetch reserved quantities' },
    async request => ({
      message: 'Available quantities retrieved successfully',
      data: await getAvailableTotals(requireCompany(request), request.query),
    }),
  ),

  storeReservedQuantities: handler(
    {
      log: 'Store reserved quantities error:',
      message: 'Failed to store reserved quantities',
      statuses: { 'Product not found': 404, 'Location not found': 404 },
    },
    async request => ({
      message: 'Reserved quantities stored successfully',
      data: await updateReservedQuantities(requireCompany(request), request.body.reserved_quantities),
    }),
  ),
};
