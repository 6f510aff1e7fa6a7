import type { Request } from 'express';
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
import { recordController } from '../recordController.ts';

const companyOf = (request: Request) =>
  requireCompany(request, 'Company context is required to manage products');

/** A form that can carry an image has no other word for "nothing" than an empty text. */
function readForm(request: Request): ProductForm {
  const { body, file } = request;
  if (!request.is('multipart/form-data')) return body;
  const fields = Object.entries(body).map(([name, value]) => [name, value === '' ? null : value]);
  return { ...Object.fromEntries(fields), ...(file && { image: productImagePath(file.filename) }) };
}

/** What a till can sell, as its handlers read it. */
const shelf = (what: string, read: (companyId: number, query: Request['query']) => Promise<unknown>) =>
  handler(failing(what, 'retrieving products for dropdown'), async request => ({
    message: 'Products retrieved successfully',
    data: await read(companyOf(request), request.query),
  }));

export const ProductController = {
  getForDropdown: shelf('get products for dropdown', getAllForDropdown),
  getShelfChanges: shelf('get shelf changes', readShelfChanges),
  ...recordController({
    name: 'product',
    key: 'product_id',
    list: request => listProducts(companyOf(request), request.query),
    get: request => getProduct(companyOf(request), request.params.id),
    create: request => createProduct(companyOf(request), readForm(request)),
    update: request => updateProduct(companyOf(request), request.params.id, readForm(request)),
    delete: request => deleteProduct(companyOf(request), request.params.id),
    tellNew: ({ company_id, name, sku }) => ({ company_id, name, sku }),
    tellGone: ({ name, sku }) => ({ name, sku }),
  }),
};
