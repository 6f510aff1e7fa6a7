/*
 * Answers the requests to list, read, create and change measurement units. Listing passes on the
 * user's company as it is, even if there is none, while the other three demand one.
 */
import type { Request } from 'express';
import { createUnit, getUnit, listUnits, updateUnit } from '../../services/catalog/measurementUnitService.ts';
import { handler, requireCompany } from '../handler.ts';

/**
 * Shared by all four handlers, so the log line alone does not tell which of them failed.
 */
const FAILURE_TEXTS = { log: 'MeasurementUnitController error:', message: 'Internal server error' };

const requireUnitCompany = (request: Request) =>
  requireCompany(request, 'Company context is required to manage measurement units');

export const measurementUnitController = {
  list: handler(FAILURE_TEXTS, async ({ query, user }) => {
    // Only these two spellings count: "TRUE", "yes" or a repeated parameter, which arrives as an
    // array, leave inactive units out.
    const includeInactive = query.includeInactive === '1' || query.includeInactive === 'true';
    return {
      message: 'Measurement units retrieved successfully',
      data: await listUnits(user.company_id, includeInactive),
    };
  }),

  get: handler(FAILURE_TEXTS, async request => ({
    message: 'Measurement unit retrieved successfully',
    data: await getUnit(requireUnitCompany(request), request.params.id),
  })),

  create: handler(FAILURE_TEXTS, async request => ({
    status: 201,
    message: 'Measurement unit created successfully',
    data: await createUnit(requireUnitCompany(request), request.body),
  })),

  update: handler(FAILURE_TEXTS, async request => ({
    message: 'Measurement unit updated successfully',
    data: await updateUnit(requireUnitCompany(request), request.params.id, request.body),
  })),
};
