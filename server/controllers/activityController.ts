import type { Request } from 'express';
import { HttpError } from '../lib/errors.ts';
import { findActivities, findActivity, findUsedValues } from '../services/activityService.ts';
import { legacyPageInfo, readPage } from '../utils/pagination.ts';
import { answer, requireCompany } from './answer.ts';

/** A filter of the query, unless it was left empty. */
const filter = ({ query }: Request, name: string) => (query[name] ? String(query[name]) : undefined);

export const ActivityController = {
  getAllActivities: answer(
    async request => {
      const page = readPage(request.query);
      const { rows, count } = await findActivities(requireCompany(request), {
        ...page,
        search: filter(request, 'search'),
        action: filter(request, 'action'),
        entityType: filter(request, 'entity_type'),
        userId: filter(request, 'user_id'),
      });
      return {
        message: 'Activities retrieved successfully',
        data: rows,
        pagination: legacyPageInfo(page, count),
      };
    },
    { log: 'Get all activities error:', message: 'Internal server error while retrieving activities' },
  ),

  getActivityById: answer(
    async request => {
      const activity = await findActivity(requireCompany(request), request.params.id);
      if (!activity) throw new HttpError(404, 'Activity not found');
      return { message: 'Activity retrieved successfully', data: activity };
    },
    { log: 'Get activity by ID error:', message: 'Internal server error while retrieving activity' },
  ),

  getUniqueActions: answer(
    async request => ({
      message: 'Unique actions retrieved successfully',
      data: await findUsedValues(requireCompany(request), 'action'),
    }),
    { log: 'Get unique actions error:', message: 'Internal server error while retrieving unique actions' },
  ),

  getUniqueEntityTypes: answer(
    async request => ({
      message: 'Unique entity types retrieved successfully',
      data: await findUsedValues(requireCompany(request), 'entity_type'),
    }),
    {
      log: 'Get unique entity types error:',
      message: 'Internal server error while retrieving unique entity types',
    },
  ),
};
