import { Category } from '../model/category.ts';
import { Client } from '../model/client.ts';
import { Location } from '../model/location.ts';
import { PaymentMethod } from '../model/paymentMethod.ts';
import { PosTerminal } from '../model/posTerminal.ts';
import { Product } from '../model/product.ts';
import { Role } from '../model/role.ts';
import { Supplier } from '../model/supplier.ts';
import { CrudService } from './crudService.ts';

export const createRoleCrudService = () =>
  new CrudService(Role, {
    searchFields: ['name', 'description'],
    defaultIncludes: { permissions: { columns: ['permission_id', 'name', 'description'] } },
  });

const CONTACT_FIELDS = ['name', 'contact_name', 'email', 'phone', 'address'] as const;
export const WITH_COMPANY = { company: { columns: ['company_id', 'name'] } } as const;

export const createClientCrudService = () =>
  new CrudService(Client, { searchFields: CONTACT_FIELDS, defaultIncludes: WITH_COMPANY });
export const createSupplierCrudService = () =>
  new CrudService(Supplier, { searchFields: CONTACT_FIELDS, defaultIncludes: WITH_COMPANY });
export const createCategoryCrudService = () =>
  new CrudService(Category, { searchFields: ['name', 'description'], defaultIncludes: WITH_COMPANY });
export const createLocationCrudService = () =>
  new CrudService(Location, { searchFields: ['name', 'address', 'phone'], defaultIncludes: WITH_COMPANY });
export const createProductCrudService = () =>
  new CrudService(Product, { searchFields: ['name', 'description', 'sku'] });
export const createPaymentMethodCrudService = () =>
  new CrudService(PaymentMethod, { searchFields: ['name', 'type'] });
export const createPosTerminalCrudService = () =>
  new CrudService(PosTerminal, { searchFields: ['terminal_name', 'status'] });
