import { Router } from 'express';
import { measurementUnitController } from '../../controllers/catalog/measurementUnitController.ts';
import { short } from '../../middleware/aside.ts';
import { authenticate } from '../../middleware/authenticate.ts';
import { can } from '../../middleware/can.ts';

export const measurementUnitRoutes = Router()
  .use(authenticate)
  .get('/', can('products', 'read'), measurementUnitController.list)
  .get('/:id', can('products', 'read'), short, measurementUnitController.get)
  .post('/', can('products', 'create'), measurementUnitController.create)
  .put('/:id', can('products', 'update'), measurementUnitController.update);
