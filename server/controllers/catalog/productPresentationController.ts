/*
 * Connects requests on product presentations with their service. Each handler passes on the user's
 * company id as it stands, without `requireCompany`, so the service has to find nothing for
 * company 0 instead of relying on a 403 from here. Whatever is thrown on the way reaches the
 * client through the shared failure texts.
 */
import type { Request } from 'express';
import {
  bulkSave,
  createPresentation,
  getByProduct,
  getPresentation,
  removePresentation,
  updatePresentation,
} from '../../services/catalog/productPresentationService.ts';
import { handler } from '../handler.ts';

const FAILURE_TEXTS = { log: 'ProductPresentationController error:', message: 'Internal server error' };

/** Company 0, of a user without a company, owns no records. */
const companyOf = ({ user }: Request) => user.company_id;

export const productPresentationController = {
  getByProduct: handler(FAILURE_TEXTS, async request => ({
    message: 'Presentations fetched successfully',
    data: await getByProduct(companyOf(request), request.params.productId),
  })),

  getById: handler(FAILURE_TEXTS, async request => ({
    message: 'Presentation fetched successfully',
    data: await getPresentation(companyOf(request), request.params.id),
  })),

  create: handler(FAILURE_TEXTS, async request => ({
    status: 201,
    message: 'Presentation created successfully',
    data: await createPresentation(companyOf(request), request.body),
  })),

  bulkSave: handler(FAILURE_TEXTS, async request => {
    // The product comes from the body here, not from the path as in `getByProduct`. The whole list
    // is handed over in one call and thus saved within one transaction of `handler`.
    const { product_id, presentations } = request.body;
    return {
      message: 'Presentations saved successfully',
      data: await bulkSave(companyOf(request), product_id, presentations),
    };
  }),

  update: handler(FAILURE_TEXTS, async request => ({
    message: 'Presentation updated successfully',
    data: await updatePresentation(companyOf(request), request.params.id, request.body),
  })),

  remove: handler(FAILURE_TEXTS, async request => {
    // Must be awaited: otherwise success would be reported before the deletion is done, and its
    // errors would bypass the failure texts.
    await removePresentation(companyOf(request), request.params.id);
    return { message: 'Presentation deleted successfully' };
  }),
};
