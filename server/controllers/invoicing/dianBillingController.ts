import type { Request, RequestHandler } from 'express';
import { HandlerError } from '../../lib/errors.ts';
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
import { readCertificateForm } from './certificateForm.ts';

const FAILING = {
  log: 'DIAN billing integration error:',
  message: 'Error integrando facturacion electronica',
};

/** These answers have no common form: some are the record itself. */
function relay(work: (request: Request) => Promise<object>): RequestHandler {
  return async (request, response) => {
    try {
      response.json(await work(request));
    } catch (error) {
      throw new HandlerError(error, FAILING);
    }
  };
}

const succeeded = (data: unknown) => ({ success: true, data });

export const DianBillingController = {
  getProfile: relay(({ user }) => getProfile(user)),
  validateReady: relay(async ({ user }) => succeeded(await validateReady(user))),

  uploadCertificate: relay(async request => {
    const company = await requireCompanyForUser(request.user);
    return succeeded(await uploadCertificate(company, readCertificateForm(request)));
  }),

  sendInvoice: relay(async ({ user, body }) => succeeded(await sendInvoice(user, body ?? {}))),

  saveCompany: relay(async ({ user, body }) => {
    const company = await saveCompanyProfile(user, body ?? {});
    return { ...succeeded(company), remoteCompany: { company } };
  }),

  getSoftware: relay(({ user }) => getSoftware(user)),
  saveSoftware: relay(({ user, body }) => saveSoftware(user, body ?? {})),
  getResolution: relay(({ user }) => getResolution(user)),
  saveResolution: relay(({ user, body }) => saveResolution(user, body ?? {})),
};
