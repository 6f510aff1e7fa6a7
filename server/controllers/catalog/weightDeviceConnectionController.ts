/*
 * Manages a company's weight device connections, reads a weight through them and tests them. Most
 * handlers demand a company through `companyOf`, but `list` passes on the user's company id as it
 * is. Testing runs without the transaction and the protection against repetition that `handler`
 * gives to changes.
 */
import type { Request } from 'express';
import {
  createConnection,
  listConnections,
  readConnection,
  removeConnection,
  testConnection,
  updateConnection,
} from '../../services/catalog/weightDeviceConnectionService.ts';
import { handler, nonTransactionalHandler, requireCompany } from '../handler.ts';

const FAILURE_TEXTS = { log: 'WeightDeviceConnectionController error:', message: 'Internal server error' };

const companyOf = (request: Request) =>
  requireCompany(request, 'Company context is required to manage weight device connections');

export const weightDeviceConnectionController = {
  list: handler(FAILURE_TEXTS, async ({ query, user }) => {
    // Query values are texts, so only these two spellings count as yes: "1" and "true" include
    // inactive connections, while "TRUE", "yes" or a missing parameter leave them out.
    const includeInactive = query.includeInactive === '1' || query.includeInactive === 'true';
    return {
      message: 'Weight connectors retrieved successfully',
      data: await listConnections(user.company_id, includeInactive),
    };
  }),

  create: handler(FAILURE_TEXTS, async request => ({
    status: 201,
    message: 'Weight connector created successfully',
    data: await createConnection(companyOf(request), request.body),
  })),

  update: handler(FAILURE_TEXTS, async request => ({
    message: 'Weight connector updated successfully',
    data: await updateConnection(companyOf(request), request.params.id, request.body),
  })),

  remove: handler(FAILURE_TEXTS, async request => {
    await removeConnection(companyOf(request), request.params.id);
    return { message: 'Weight connector deleted successfully' };
  }),

  read: handler(FAILURE_TEXTS, async request => ({
    message: 'Weight reading retrieved successfully',
    data: await readConnection(companyOf(request), request.params.id),
  })),

  test: nonTransactionalHandler(FAILURE_TEXTS, async request => {
    // May wait for something other than the database, which a retried transaction must not do.
    const data = await testConnection(companyOf(request), request.params.id);
    // The message comes from the test itself, so it can describe the outcome, and it appears again
    // inside `data`.
    return { message: data.message, data };
  }),
};
