/*
 * Builds the same set of handlers for four kinds of catalog records: categories, clients,
 * suppliers and locations. The service's kind supplies names, key and fields for the texts and
 * logs, and recordController makes the usual five handlers out of the small functions given to it.
 * Only the dropdown list is added here.
 */
import type { Request } from 'express';
import type { CatalogRecordService } from '../../services/catalog/catalogRecordService.ts';
import {
  categoryService,
  clientService,
  locationService,
  supplierService,
} from '../../services/catalog/catalogRecords.ts';
import { capitalized } from '../../utils/text.ts';
import { failureTexts, handler, requireCompany } from '../handler.ts';
import { recordController } from '../recordController.ts';

/**
 * Both defaults are built from the service, so most kinds need no more than that. Categories
 * replace them: with choices set to "categories", the failure text speaks of "get categories",
 * without "for dropdown".
 */
function catalogController(
  service: CatalogRecordService,
  companyOf = (request: Request) =>
    requireCompany(request, `Company context is required to manage ${service.kind.many}`),
  choices = `${service.kind.many} for dropdown`,
) {
  const { one, many, model, fields } = service.kind;
  return {
    getForDropdown: handler(failureTexts(`get ${choices}`, `retrieving ${choices}`), async request => ({
      message: `${capitalized(many)} retrieved successfully`,
      data: await service.getAllForDropdown(companyOf(request)),
    })),
    ...recordController({
      name: one,
      many,
      key: model.key,
      // The company is worked out anew for each request and goes first into every service call.
      list: request => service.list(companyOf(request), request.query),
      get: request => service.getById(companyOf(request), request.params.id),
      create: request => service.create(companyOf(request), request.body),
      update: request => service.update(companyOf(request), request.params.id, request.body),
      delete: request => service.delete(companyOf(request), request.params.id),
      // The first fields identify the record.
      describeCreated: ({ company_id }, form) => ({
        company_id,
        ...Object.fromEntries(fields.slice(0, 3).map(field => [field, form[field]])),
      }),
      // A deleted record is described by its name alone, as there is no form to take fields from.
      describeDeleted: ({ name }) => ({ name }),
    }),
  };
}

/** Without a check for a company here: the service itself refuses users without one. */
export const CategoryController = catalogController(
  categoryService,
  ({ user }) => user.company_id,
  'categories',
);
export const ClientController = catalogController(clientService);
export const SupplierController = catalogController(supplierService);
export const LocationController = catalogController(locationService);
