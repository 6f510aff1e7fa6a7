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
import { failing, handler, requireCompany } from '../answer.ts';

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
  getProductsForDropdown: handler(
    failing('get products for dropdown', 'retrieving products for dropdown'),
    async request => ({
      message: 'Products retrieved successfully',
      data: await getAllForDropdown(getCurrentCompanyId(request), request.query),
    }),
  ),

  getShelfChanges: handler(
    failing('get shelf changes', 'retrieving products for dropdown'),
    async request => ({
      message: 'Products retrieved successfully',
      data: await readShelfChanges(getCurrentCompanyId(request), request.query),
    }),
  ),

  getProducts: handler(failing('get products', 'retrieving products'), async request => ({
    message: 'Products retrieved successfully',
    ...(await listProducts(getCurrentCompanyId(request), request.query)),
  })),

  getProductById: handler(failing('get product by ID', 'retrieving product'), async request => {
    const product = await getProduct(getCurrentCompanyId(request), request.params.id);
    await ActivityTrack.viewed('product', product.product_id, { userId: request.user.user_id });
    return { message: 'Product retrieved successfully', data: product };
  }),

  createProduct: handler(failing('create product', 'creating product'), async request => {
    const product = await createProduct(getCurrentCompanyId(request), readForm(request));
    const { product_id, company_id, name, sku } = product;
    const details = { userId: request.user.user_id, description: { company_id, name, sku } };
    await ActivityTrack.created('product', product_id, details);
    return { status: 201, message: 'Product created successfully', data: product };
  }),

  updateProduct: handler(failing('update product', 'updating product'), async request => {
    const companyId = getCurrentCompanyId(request);
    const { product, changes } = await updateProduct(companyId, request.params.id, readForm(request));
    const details = { userId: request.user.user_id, description: changes };
    await ActivityTrack.updated('product', product.product_id, details);
    return { message: 'Product updated successfully', data: product };
  }),

  deleteProduct: handler(failing('delete product', 'deleting product'), async request => {
    const companyId = getCurrentCompanyId(request);
    const { product_id, name, sku } = await deleteProduct(companyId, request.params.id);
    const details = { userId: request.user.user_id, description: { name, sku } };
    await ActivityTrack.deleted('product', product_id, details);
    return { message: 'Product deleted successfully' };
  }),
};
