import { Router } from 'express';
import { DianBillingController } from '../../controllers/invoicing/dianBillingController.ts';
import { authenticate } from '../../middleware/authenticate.ts';
import { can } from '../../middleware/can.ts';
import { certificateUpload } from '../../middleware/certificateUpload.ts';

// Other modules stand behind this one under the same address, so each route asks for its own sign-in.
const mayRead = [authenticate, can('settings.additionalSettings', 'read')];
const mayUpdate = [authenticate, can('settings.additionalSettings', 'update')];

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
