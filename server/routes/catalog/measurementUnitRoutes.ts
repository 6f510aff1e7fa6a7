/*
 * Lets signed-in users list, read, create and change measurement units. Units have no rights of
 * their own: each route checks the matching right for products, so whoever may update products may
 * update units too.
 */
import { Router } from 'express';
import { measurementUnitController } from '../../controllers/catalog/measurementUnitController.ts';
import { authenticate } from '../../middleware/authenticate.ts';
import { can } from '../../middleware/can.ts';
import { shortRead } from '../../middleware/readPriority.ts';

export const measurementUnitRoutes = Router()
  .use(authenticate)
  .get('/', can('products', 'read'), measurementUnitController.list)
  .get('/:id', can('products', 'read'), shortRead, measurementUnitController.get)
  .post('/', can('products', 'create'), measurementUnitController.create)
  .put('/:id', can('products', 'update'), measurementUnitController.update);
