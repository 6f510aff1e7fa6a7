/*
 * Exposes the billing profile, software, resolution, certificate and invoice sending of the
 * signed-in user's company. Errors of the services first pass through `rethrowAsHttpError` and are
 * then wrapped with the failure texts by `jsonHandler`. Clients depend on the differing response
 * shapes, so a handler cannot simply be moved to the common format.
 */
import type { Request } from 'express';
import {
  getProfile,
  getResolution,
  getSoftware,
  requireCompanyForUser,
  saveCompanyProfile,
  saveResolution,
  saveSoftware,
  validateReady,
} from '../../services/invoicing/dianBillingService.ts';
import { uploadCertificate } from '../../services/invoicing/dianSetupService.ts';
import { sendInvoice } from '../../services/invoicing/numberedInvoiceService.ts';
import { rethrowAsHttpError } from '../../services/rethrowAsHttpError.ts';
import { jsonHandler } from '../integrations/integrationHandlers.ts';
import { readCertificateForm } from './certificateForm.ts';

/** These responses have no common format: some consist of the record itself. */
const billingHandler = (work: (request: Request) => Promise<object>) =>
  jsonHandler(
    { log: 'DIAN billing integration error:', message: 'Error integrando facturacion electronica' },
    request => work(request).catch(rethrowAsHttpError),
  );

const successBody = (data: unknown) => ({ success: true, data });

/**
 * Each work must return a promise: an error thrown synchronously would skip the `catch` with
 * `rethrowAsHttpError`. Handlers without `successBody` send the service's result as the entire
 * body, with no `success` added here.
 */
export const DianBillingController = {
  getProfile: billingHandler(({ user }) => getProfile(user)),
  validateReady: billingHandler(async ({ user }) => successBody(await validateReady(user))),

  uploadCertificate: billingHandler(async request => {
    // Comes before the form is read, so a failure to find the company is reported ahead of a
    // missing file or password.
    const company = await requireCompanyForUser(request.user);
    return successBody(await uploadCertificate(company, readCertificateForm(request)));
  }),

  sendInvoice: billingHandler(async ({ user, body }) => successBody(await sendInvoice(user, body ?? {}))),

  saveCompany: billingHandler(async ({ user, body }) => {
    const company = await saveCompanyProfile(user, body ?? {});
    // The company appears twice, as `data` and as `remoteCompany.company`.
    return { ...successBody(company), remoteCompany: { company } };
  }),

  getSoftware: billingHandler(({ user }) => getSoftware(user)),
  saveSoftware: billingHandler(({ user, body }) => saveSoftware(user, body ?? {})),
  getResolution: billingHandler(({ user }) => getResolution(user)),
  saveResolution: billingHandler(({ user, body }) => saveResolution(user, body ?? {})),
};
