/*
 * Translates HTTP requests on products into calls of the product services and wraps their results
 * in response bodies. The service calls made here take the company id from `companyOf` as their
 * first argument, so a user without a company is refused before the service runs. Listing, reading
 * and changing single products go through `recordController`, which also writes the activity log;
 * the dropdown, shelf change and stock handlers log no activity.
 */
import type { Request } from 'express';
import type { ProductForm } from '../../services/catalog/productFields.ts';
import { productImagePath } from '../../services/catalog/productImages.ts';
import {
  createProduct,
  deleteProduct,
  getAllForDropdown,
  getProduct,
  isProductInStock,
  listProducts,
  updateProduct,
} from '../../services/catalog/productService.ts';
import { readSellableProductChanges } from '../../services/catalog/sellableProductChanges.ts';
import { failureTexts, handler, requireCompany } from '../handler.ts';
import { recordController } from '../recordController.ts';

/**
 * Throws a 403 if the user's company id is 0 or missing.
 */
const companyOf = (request: Request) =>
  requireCompany(request, 'Company context is required to manage products');

/** Multipart forms cannot hold null, so an empty text stands for it there. */
function readForm(request: Request): ProductForm {
  // `file` is set only if the request uploaded one. A JSON body can hold null itself, so it is
  // passed on unchanged.
  const { body, file } = request;
  if (!request.is('multipart/form-data')) return body;
  const fields = Object.entries(body).map(([name, value]) => [name, value === '' ? null : value]);
  // Spread last, so an uploaded image replaces a text field named `image`. Without an upload
  // nothing is added, and an update does not touch the image unless the form names it.
  return { ...Object.fromEntries(fields), ...(file && { image: productImagePath(file.filename) }) };
}

/** Creates a handler that lists products for sale. */
const sellableProductsHandler = (
  what: string,
  read: (companyId: number, query: Request['query']) => Promise<unknown>,
) =>
  handler(failureTexts(what, 'retrieving products for dropdown'), async request => ({
    message: 'Products retrieved successfully',
    data: await read(companyOf(request), request.query),
  }));

export const ProductController = {
  getForDropdown: sellableProductsHandler('get products for dropdown', getAllForDropdown),
  getSellableProductChanges: sellableProductsHandler('get shelf changes', readSellableProductChanges),
  checkStock: handler(failureTexts('check product stock', 'checking the stock'), async request => ({
    message: 'Stock checked successfully',
    data: await isProductInStock(companyOf(request), request.params.id),
  })),
  ...recordController({
    name: 'product',
    key: 'product_id',
    // `getAll` spreads this result into the response, so it must bring its own `data`, unlike the
    // result of `get`.
    list: request => listProducts(companyOf(request), request.query),
    get: request => getProduct(companyOf(request), request.params.id),
    create: request => createProduct(companyOf(request), readForm(request)),
    // Must resolve to `record` and `changes`: the record is sent back, the changes become the
    // description in the activity log.
    update: request => updateProduct(companyOf(request), request.params.id, readForm(request)),
    delete: request => deleteProduct(companyOf(request), request.params.id),
    describeCreated: ({ company_id, name, sku }) => ({ company_id, name, sku }),
    // The service has to return the deleted record, as its key, name and sku are still needed for
    // the log.
    describeDeleted: ({ name, sku }) => ({ name, sku }),
  }),
};
