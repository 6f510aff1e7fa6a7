import type { Request } from 'express';
import { findActivities, findActivity, findUsedValues } from '../services/activityService.ts';
import { requireFound } from '../services/ownRecords.ts';
import { legacyPageInfo, readPage } from '../utils/pagination.ts';
import { failing, handler, requireCompany } from './answer.ts';

/** A filter of the query, unless it was left empty. */
const filter = ({ query }: Request, name: string) => (query[name] ? String(query[name]) : undefined);

export const ActivityController = {
  getAllActivities: handler(failing('get all activities', 'retrieving activities'), async request => {
    const page = readPage(request.query);
    const { rows, count } = await findActivities(requireCompany(request), {
      ...page,
      search: filter(request, 'search'),
      codes: filter(request, 'codes')?.split(','),
      action: filter(request, 'action'),
      entityType: filter(request, 'entity_type'),
      userId: filter(request, 'user_id'),
    });
    const pagination = legacyPageInfo(page, count);
    return { message: 'Activities retrieved successfully', data: rows, pagination };
  }),

  getActivityById: handler(failing('get activity by ID', 'retrieving activity'), async request => {
    const activity = await findActivity(requireCompany(request), request.params.id);
    return { message: 'Activity retrieved successfully', data: requireFound(activity, 'Activity not found') };
  }),

  getUniqueActions: handler(failing('get unique actions', 'retrieving unique actions'), async request => ({
    message: 'Unique actions retrieved successfully',
    data: await findUsedValues(requireCompany(request), 'action'),
  })),

  getUniqueEntityTypes: handler(
    failing('get unique entity types', 'retrieving unique entity types'),
    async request => ({
      message: 'Unique entity types retrieved successfully',
      data: await findUsedValues(requireCompany(request), 'entity_type'),
    }),
  ),
};
