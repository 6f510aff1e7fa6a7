import type { Request } from 'express';
import {
  createConnection,
  listConnections,
  readConnection,
  removeConnection,
  testConnection,
  updateConnection,
} from '../../services/catalog/weightDeviceConnectionService.ts';
import { readKey } from '../../utils/input.ts';
import { answer, answerOnce, requireCompany } from '../answer.ts';

const FAILING = { log: 'WeightDeviceConnectionController error:', message: 'Internal server error' };

const companyOf = (request: Request) =>
  requireCompany(request, 'Company context is required to manage weight device connections');

export const weightDeviceConnectionController = {
  list: answer(async ({ query, user }) => {
    const includeInactive = query.includeInactive === '1' || query.includeInactive === 'true';
    return {
      message: 'Weight connectors retrieved successfully',
      data: await listConnections(readKey(user.company_id), { includeInactive }),
    };
  }, FAILING),

  create: answerOnce(
    async request => ({
      status: 201,
      message: 'Weight connector created successfully',
      data: await createConnection(companyOf(request), request.body),
    }),
    FAILING,
  ),

  update: answer(
    async request => ({
      message: 'Weight connector updated successfully',
      data: await updateConnection(companyOf(request), request.params.id, request.body),
    }),
    FAILING,
  ),

  remove: answer(async request => {
    await removeConnection(companyOf(request), request.params.id);
    return { message: 'Weight connector deleted successfully' };
  }, FAILING),

  read: answer(
    async request => ({
      message: 'Weight reading retrieved successfully',
      data: await readConnection(companyOf(request), request.params.id),
    }),
    FAILING,
  ),

  test: answer(async request => {
    const data = await testConnection(companyOf(request), request.params.id);
    return { message: data.message, data };
  }, FAILING),
};
