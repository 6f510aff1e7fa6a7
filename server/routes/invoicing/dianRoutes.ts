/*
 * Exposes the catalog, configuration, certificate and documents over HTTP. The router
 * authenticates each request first, then the route checks the right to read or update the
 * settings, and the controller does the rest.
 */
import { Router } from 'express';
import { DianController } from '../../controllers/invoicing/dianController.ts';
import { authenticate } from '../../middleware/authenticate.ts';
import { can } from '../../middleware/can.ts';
import { certificateUpload } from '../../middleware/certificateUpload.ts';
import { shortRead } from '../../middleware/readPriority.ts';

/**
 * Holds no `authenticate`, so it works only behind the `.use(authenticate)` below.
 */
const mayRead = can('settings.additionalSettings', 'read');
/**
 * Also guards both status requests, which are POST routes: a user with only the read right cannot
 * refresh a status.
 */
const mayUpdate = can('settings.additionalSettings', 'update');

/**
 * The upload handler stands after `mayUpdate`, so that a request without the right is turned away
 * before its file is handled.
 */
export const dianRoutes = Router()
  .use(authenticate)
  .get('/catalogs/divipola', mayRead, DianController.getDivipolaCatalog)
  .get('/configuration', mayRead, shortRead, DianController.getConfiguration)
  .put('/configuration', mayUpdate, DianController.updateConfiguration)
  .post('/certificate', mayUpdate, certificateUpload(DianController.uploadCertificate))
  .get('/documents', mayRead, DianController.listDocuments)
  .get('/documents/correctable', mayRead, DianController.listCorrectableInvoices)
  .post('/documents', mayUpdate, DianController.createDocument)
  .post('/documents/from-sale/:saleId', mayUpdate, DianController.createFromSale)
  .post('/documents/:id/sign', mayUpdate, DianController.signDocument)
  .post('/documents/:id/send', mayUpdate, DianController.sendDocument)
  .post('/documents/:id/status', mayUpdate, DianController.refreshStatus)
  .post('/zipkey/status', mayUpdate, DianController.validateZipKey);
