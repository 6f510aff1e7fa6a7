/*
 * Routes to read and maintain products, including compact lists for selection and a stock check.
 * Sign-in applies to all of them, and each then checks its own product right.
 */
import { Router } from 'express';
import { ProductController } from '../../controllers/catalog/productController.ts';
import { authenticate } from '../../middleware/authenticate.ts';
import { can } from '../../middleware/can.ts';
import { shortRead, urgentRead } from '../../middleware/readPriority.ts';
import { discardUpload, imageUpload } from '../../middleware/uploadMiddleware.ts';

/**
 * Expects the image in the form field `image`. Creating and updating share this, so both store
 * images alike.
 */
const productImageUploadMiddleware = imageUpload({ field: 'image', folder: 'products', prefix: 'product-' });

/**
 * The right is checked before the upload, so a refused request does not get as far as its image.
 * `discardUpload` comes last and runs only when the controller passes control on.
 */
export const productRoutes = Router()
  .use(authenticate)
  .get('/dropdown/all', can('products', 'read'), urgentRead, ProductController.getForDropdown)
  .get('/dropdown/changes', can('products', 'read'), urgentRead, ProductController.getSellableProductChanges)
  .get('/', can('products', 'read'), ProductController.getAll)
  .get('/:id', can('products', 'read'), shortRead, ProductController.getById)
  .get('/:id/in-stock', can('products', 'read'), shortRead, ProductController.checkStock)
  .post('/', can('products', 'create'), productImageUploadMiddleware, ProductController.create, discardUpload)
  .put(
    '/:id',
    can('products', 'update'),
    productImageUploadMiddleware,
    ProductController.update,
    discardUpload,
  )
  .delete('/:id', can('products', 'delete'), ProductController.delete);
