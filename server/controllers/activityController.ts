/*
 * Answers queries on the activity log of the user's company: a filtered page of entries, one entry
 * by id, and the values in use for actions and entity types, which can fill filter lists. Nothing
 * is changed here. Each call hands the company to the activity service before anything taken from
 * the request.
 */
import type { Request } from 'express';
import { findActivities, findActivity, findUsedValues } from '../services/activityService.ts';
import { requireFound } from '../services/companyRecords.ts';
import { legacyPageInfo, readPage } from '../utils/pagination.ts';
import { failureTexts, handler, requireCompany } from './handler.ts';

/** Reads a filter of the query; an empty one counts as missing. */
const readFilter = ({ query }: Request, name: string) => (query[name] ? String(query[name]) : undefined);

export const ActivityController = {
  getAllActivities: handler(failureTexts('get all activities', 'retrieving activities'), async request => {
    const page = readPage(request.query);
    // A missing or empty filter is passed as undefined. The codes come as one text: "A,B" becomes
    // ["A", "B"], and so does codes=A&codes=B, because String joins a repeated parameter with a
    // comma. Spaces stay, so "A, B" yields " B".
    const { rows, count } = await findActivities(requireCompany(request), {
      ...page,
      search: readFilter(request, 'search'),
      codes: readFilter(request, 'codes')?.split(','),
      action: readFilter(request, 'action'),
      entityType: readFilter(request, 'entity_type'),
      userId: readFilter(request, 'user_id'),
    });
    // Needs the same page that the search used, or the page info would not fit the rows.
    const pagination = legacyPageInfo(page, count);
    return { message: 'Activities retrieved successfully', data: rows, pagination };
  }),

  getActivityById: handler(failureTexts('get activity by ID', 'retrieving activity'), async request => {
    // Gives a nullish result to requireFound below, which turns it into "Activity not found".
    const activity = await findActivity(requireCompany(request), request.params.id);
    return { message: 'Activity retrieved successfully', data: requireFound(activity, 'Activity not found') };
  }),

  getUniqueActions: handler(
    failureTexts('get unique actions', 'retrieving unique actions'),
    async request => ({
      message: 'Unique actions retrieved successfully',
      data: await findUsedValues(requireCompany(request), 'action'),
    }),
  ),

  getUniqueEntityTypes: handler(
    failureTexts('get unique entity types', 'retrieving unique entity types'),
    async request => ({
      message: 'Unique entity types retrieved successfully',
      data: await findUsedValues(requireCompany(request), 'entity_type'),
    }),
  ),
};
