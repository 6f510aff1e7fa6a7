/*
 * Routes requests for quotations, each behind sign-in and the right to its action. Only the
 * conversion to a sale is also checked against a place, after the right.
 */
import { Router } from 'express';
import { QuotationController } from '../../controllers/sales/quotationController.ts';
import { authenticate } from '../../middleware/authenticate.ts';
import { authorizeAt, namedPlace } from '../../middleware/authorizeAt.ts';
import { can } from '../../middleware/can.ts';

/**
 * Finding the place needs the right to convert, not to read, because it belongs to the conversion.
 */
export const quotationRoutes = Router()
  .use(authenticate)
  .get('/', can('quotations', 'read'), QuotationController.list)
  .get('/:id', can('quotations', 'read'), QuotationController.getById)
  .get('/:id/place', can('quotations', 'convert'), QuotationController.findPlace)
  .post('/', can('quotations', 'create'), QuotationController.create)
  .put('/:id', can('quotations', 'update'), QuotationController.update)
  .delete('/:id', can('quotations', 'delete'), QuotationController.delete)
  .post(
    '/:id/convert-to-sale',
    can('quotations', 'convert'),
    authorizeAt(namedPlace),
    QuotationController.convertToSale,
  );
