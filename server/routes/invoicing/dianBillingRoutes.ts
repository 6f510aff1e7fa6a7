/*
 * Connects the billing paths to their controller and puts the checks in front of each handler. A
 * request first passes one of two shared chains, which establish the user and then the right to
 * the settings, and only then reaches the controller.
 */
import { Router } from 'express';
import { DianBillingController } from '../../controllers/invoicing/dianBillingController.ts';
import { authenticate } from '../../middleware/authenticate.ts';
import { can } from '../../middleware/can.ts';
import { certificateUpload } from '../../middleware/certificateUpload.ts';

// Authentication is set for each route, because this router is mounted at "/api", and later routers with public routes
// are, too.
const mayRead = [authenticate, can('settings.additionalSettings', 'read')];
/**
 * The order matters: `can` judges the user that `authenticate` has established.
 */
const mayUpdate = [authenticate, can('settings.additionalSettings', 'update')];

/**
 * A new route must start with `mayRead` or `mayUpdate`, since nothing else here checks the caller.
 * Paths are relative to the mount, so '/company' answers at /api/company.
 */
export const dianBillingRoutes = Router()
  .get('/invoicing-api/me', mayRead, DianBillingController.getProfile)
  .get('/invoicing-api/validate-ready', mayRead, DianBillingController.validateReady)
  .post('/invoicing-api/certificate', mayUpdate, certificateUpload(DianBillingController.uploadCertificate))
  .post('/invoicing-api/sendInvoice', mayUpdate, DianBillingController.sendInvoice)
  .post('/company', mayUpdate, DianBillingController.saveCompany)
  .get('/software', mayRead, DianBillingController.getSoftware)
  .post('/software', mayUpdate, DianBillingController.saveSoftware)
  .get('/resolution', mayRead, DianBillingController.getResolution)
  .post('/resolution', mayUpdate, DianBillingController.saveResolution);
