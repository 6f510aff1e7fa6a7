/*
 * Routes for the presentations of products, read by product or by id and saved one by one or in
 * bulk. Sign-in comes first, then the right for the action.
 */
import { Router } from 'express';
import { productPresentationController } from '../../controllers/catalog/productPresentationController.ts';
import { authenticate } from '../../middleware/authenticate.ts';
import { can } from '../../middleware/can.ts';
import { shortRead } from '../../middleware/readPriority.ts';

const canRead = can('productPresentations', 'read');
const canUpdate = can('productPresentations', 'update');

/**
 * PUT `/bulk` must stay above PUT `/:id`, or "bulk" would be taken for the id of a presentation.
 */
export const productPresentationsRoutes = Router()
  .use(authenticate)
  .get('/by-product/:productId', canRead, productPresentationController.getByProduct)
  .get('/:id', canRead, shortRead, productPresentationController.getById)
  .post('/', can('productPresentations', 'create'), productPresentationController.create)
  .put('/bulk', canUpdate, productPresentationController.bulkSave)
  .put('/:id', canUpdate, productPresentationController.update)
  .delete('/:id', can('productPresentations', 'delete'), productPresentationController.remove);
