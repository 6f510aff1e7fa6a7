import { Router } from 'express';
import {
  CategoryController,
  ClientController,
  LocationController,
  SupplierController,
} from '../../controllers/catalog/catalogRecordController.ts';
import { short, whole } from '../../middleware/aside.ts';
import { authenticate } from '../../middleware/authenticate.ts';
import { can } from '../../middleware/can.ts';

const recordRoutes = (
  resource: 'categories' | 'clients' | 'suppliers' | 'locations',
  controller: typeof ClientController,
  dropdown = '/dropdown/all',
) =>
  Router()
    .use(authenticate)
    .get(dropdown, can(resource, 'read'), whole, controller.getAllForDropdown)
    .get('/', can(resource, 'read'), controller.getAll)
    .get('/:id', can(resource, 'read'), short, controller.getById)
    .post('/', can(resource, 'create'), controller.create)
    .put('/:id', can(resource, 'update'), controller.update)
    .delete('/:id', can(resource, 'delete'), controller.delete);

export const categoryRoutes = recordRoutes('categories', CategoryController, '/dropdown');
export const clientRoutes = recordRoutes('clients', ClientController);
export const supplierRoutes = recordRoutes('suppliers', SupplierController);
export const locationRoutes = recordRoutes('locations', LocationController);
