/*
 * Builds the routes for four kinds of catalog records with one function, so a change to
 * `recordRoutes` affects them all.
 */
import {
  CategoryController,
  ClientController,
  LocationController,
  SupplierController,
} from '../../controllers/catalog/catalogRecordController.ts';
import { recordRoutes } from '../recordRoutes.ts';

/**
 * Only categories pass a path as third argument.
 */
export const categoryRoutes = recordRoutes('categories', CategoryController, '/dropdown');
export const clientRoutes = recordRoutes('clients', ClientController);
export const supplierRoutes = recordRoutes('suppliers', SupplierController);
export const locationRoutes = recordRoutes('locations', LocationController);
