/*
 * Builds CRUD services for catalog, sales and role models by pairing a model with the settings
 * that differ: the columns a text search covers and the related records loaded by default. Each
 * call returns a new CrudService, so callers share no instance, only the two constants for contact
 * fields and company.
 */
import { Role } from '../model/access/role.ts';
import { Category } from '../model/catalog/category.ts';
import { Client } from '../model/catalog/client.ts';
import { Location } from '../model/catalog/location.ts';
import { Product } from '../model/catalog/product.ts';
import { Supplier } from '../model/catalog/supplier.ts';
import { PaymentMethod } from '../model/sales/paymentMethod.ts';
import { PosTerminal } from '../model/sales/posTerminal.ts';
import { CrudService } from './crudService.ts';

export const createRoleCrudService = () =>
  new CrudService(Role, {
    searchFields: ['name', 'description'],
    defaultIncludes: { permissions: { columns: ['permission_id', 'name', 'description'] } },
  });

/**
 * Shared by clients and suppliers, so a change here alters the search of both.
 */
const CONTACT_FIELDS = ['name', 'contact_name', 'email', 'phone', 'address'] as const;
/**
 * Limits the joined company to its id and name. Four of the factories below pass this same object.
 */
export const WITH_COMPANY = { company: { columns: ['company_id', 'name'] } } as const;

export const createClientCrudService = () =>
  new CrudService(Client, { searchFields: CONTACT_FIELDS, defaultIncludes: WITH_COMPANY });
export const createSupplierCrudService = () =>
  new CrudService(Supplier, { searchFields: CONTACT_FIELDS, defaultIncludes: WITH_COMPANY });
export const createCategoryCrudService = () =>
  new CrudService(Category, { searchFields: ['name', 'description'], defaultIncludes: WITH_COMPANY });
export const createLocationCrudService = () =>
  new CrudService(Location, { searchFields: ['name', 'address', 'phone'], defaultIncludes: WITH_COMPANY });
/**
 * Without defaultIncludes, unlike categories and locations, so no company is requested here.
 */
export const createProductCrudService = () =>
  new CrudService(Product, { searchFields: ['name', 'description', 'sku'] });
export const createPaymentMethodCrudService = () =>
  new CrudService(PaymentMethod, { searchFields: ['name', 'type'] });
export const createPosTerminalCrudService = () =>
  new CrudService(PosTerminal, { searchFields: ['terminal_name', 'status'] });
