import type { Request } from 'express';
import { ActivityTrack } from '../../services/activityService.ts';
import type { ProductForm } from '../../services/catalog/productFields.ts';
import { productImagePath } from '../../services/catalog/productImages.ts';
import {
  createProduct,
  deleteProduct,
  getAllForDropdown,
  getProduct,
  listProducts,
  updateProduct,
} from '../../services/catalog/productService.ts';
import { readShelfChanges } from '../../services/catalog/shelfChanges.ts';
import { answer, answerOnce, requireCompany } from '../answer.ts';

const getCurrentCompanyId = (request: Request) =>
  requireCompany(request, 'Company context is required to manage products');

/** A form that can carry an image has no other word for "nothing" than an empty text. */
function readForm(request: Request): ProductForm {
  const { body, file } = request;
  if (!request.is('multipart/form-data')) return body;
  const fields = Object.entries(body).map(([name, value]) => [name, value === '' ? null : value]);
  return { ...Object.fromEntries(fields), ...(file && { image: productImagePath(file.filename) }) };
}

export const ProductController = {
  getProductsForDropdown: answer(
    async request => ({
      message: 'Products retrieved successfully',
      data: await getAllForDropdown(getCurrentCompanyId(request), request.query),
    }),
    {
      log: 'Get products for dropdown error:',
      message: 'Internal server error while retrieving products for dropdown',
    },
  ),

  getShelfChanges: answer(
    async request => ({
      message: 'Products retrieved successfully',
      data: await readShelfChanges(getCurrentCompanyId(request), request.query),
    }),
    {
      log: 'Get shelf changes error:',
      message: 'Internal server error while retrieving products for dropdown',
    },
  ),

  getProducts: answer(
    async request => ({
      message: 'Products retrieved successfully',
      ...(await listProducts(getCurrentCompanyId(request), request.query)),
    }),
    { log: 'Get products error:', message: 'Internal server error while retrieving products' },
  ),

  getProductById: answer(
    async request => {
      const product = await getProduct(getCurrentCompanyId(request), request.params.id);
      await ActivityTrack.viewed('product', product.product_id, { userId: request.user.user_id });
      return { message: 'Product retrieved successfully', data: product };
    },
    { log: 'Get product by ID error:', message: 'Internal server error while retrieving product' },
  ),

  createProduct: answerOnce(
    async request => {
      const product = await createProduct(getCurrentCompanyId(request), readForm(request));
      const { product_id, company_id, name, sku } = product;
      const details = { userId: request.user.user_id, description: { company_id, name, sku } };
      await ActivityTrack.created('product', product_id, details);
      return { status: 201, message: 'Product created successfully', data: product };
    },
    { log: 'Create product error:', message: 'Internal server error while creating product' },
  ),

  updateProduct: answer(
    async request => {
      const companyId = getCurrentCompanyId(request);
      const { product, changes } = await updateProduct(companyId, request.params.id, readForm(request));
      const details = { userId: request.user.user_id, description: changes };
      await ActivityTrack.updated('product', product.product_id, details);
      return { message: 'Product updated successfully', data: product };
    },
    { log: 'Update product error:', message: 'Internal server error while updating product' },
  ),

  deleteProduct: answer(
    async request => {
      const companyId = getCurrentCompanyId(request);
      const { product_id, name, sku } = await deleteProduct(companyId, request.params.id);
      const details = { userId: request.user.user_id, description: { name, sku } };
      await ActivityTrack.deleted('product', product_id, details);
      return { message: 'Product deleted successfully' };
    },
    { log: 'Delete product error:', message: 'Internal server error while deleting product' },
  ),
};
