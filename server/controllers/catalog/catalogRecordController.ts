import type { Request } from 'express';
import { ActivityTrack } from '../../services/activityService.ts';
import type { CatalogRecordService } from '../../services/catalog/catalogRecordService.ts';
import {
  categoryService,
  clientService,
  locationService,
  supplierService,
} from '../../services/catalog/catalogRecords.ts';
import { capitalized } from '../../utils/names.ts';
import { handler, requireCompany } from '../answer.ts';

const failing = (work: string) => ({
  log: `Error while ${work}:`,
  message: `Internal server error while ${work}`,
});

/** The handlers of one kind of record. */
function recordController(
  service: CatalogRecordService,
  companyOf = (request: Request) =>
    requireCompany(request, `Company context is required to manage ${service.kind.many}`),
  choices = `${service.kind.many} for dropdown`,
) {
  const { one, many, model, fields } = service.kind;
  const [One, Many] = [capitalized(one), capitalized(many)];
  return {
    getAllForDropdown: handler(failing(`retrieving ${choices}`), async request => ({
      message: `${Many} retrieved successfully`,
      data: await service.getAllForDropdown(companyOf(request)),
    })),

    getAll: handler(failing(`retrieving ${many}`), async request => ({
      message: `${Many} retrieved successfully`,
      ...(await service.list(companyOf(request), request.query)),
    })),

    getById: handler(failing(`retrieving ${one}`), async request => {
      const { params, user } = request;
      const record = await service.getById(companyOf(request), params.id);
      await ActivityTrack.viewed(one, record[model.key], { userId: user.user_id });
      return { message: `${One} retrieved successfully`, data: record };
    }),

    create: handler(failing(`creating ${one}`), async request => {
      const { body, user } = request;
      const record = await service.create(companyOf(request), body);
      // The first fields tell enough.
      const given = fields.slice(0, 3).map(field => [field, body[field]]);
      const description = { company_id: record.company_id, ...Object.fromEntries(given) };
      await ActivityTrack.created(one, record[model.key], { userId: user.user_id, description });
      return { status: 201, message: `${One} created successfully`, data: record };
    }),

    update: handler(failing(`updating ${one}`), async request => {
      const { params, body, user } = request;
      const { record, changes } = await service.update(companyOf(request), params.id, body);
      await ActivityTrack.updated(one, record[model.key], { userId: user.user_id, description: changes });
      return { message: `${One} updated successfully`, data: record };
    }),

    delete: handler(failing(`deleting ${one}`), async request => {
      const { params, user } = request;
      const record = await service.delete(companyOf(request), params.id);
      const details = { userId: user.user_id, description: { name: record.name } };
      await ActivityTrack.deleted(one, record[model.key], details);
      return { message: `${One} deleted successfully` };
    }),
  };
}

/** Somebody without a company has no categories, and can make none. */
export const CategoryController = recordController(
  categoryService,
  ({ user }) => user.company_id,
  'categories',
);
export const ClientController = recordController(clientService);
export const SupplierController = recordController(supplierService);
export const LocationController = recordController(locationService);
