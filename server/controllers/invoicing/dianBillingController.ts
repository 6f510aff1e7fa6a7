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
import { refuse } from '../../services/refuse.ts';
import { relay } from '../integrations/answerResult.ts';
import { readCertificateForm } from './certificateForm.ts';

/** These answers have no common form: some are the record itself. */
const handler = (work: (request: Request) => Promise<object>) =>
  relay(
    { log: 'DIAN billing integration error:', message: 'Error integrando facturacion electronica' },
    request => work(request).catch(refuse),
  );

const succeeded = (data: unknown) => ({ success: true, data });

export const DianBillingController = {
  getProfile: handler(({ user }) => getProfile(user)),
  validateReady: handler(async ({ user }) => succeeded(await validateReady(user))),

  uploadCertificate: handler(async request => {
    const company = await requireCompanyForUser(request.user);
    return succeeded(await uploadCertificate(company, readCertificateForm(request)));
  }),

  sendInvoice: handler(async ({ user, body }) => succeeded(await sendInvoice(user, body ?? {}))),

  saveCompany: handler(async ({ user, body }) => {
    const company = await saveCompanyProfile(user, body ?? {});
    return { ...succeeded(company), remoteCompany: { company } };
  }),

  getSoftware: handler(({ user }) => getSoftware(user)),
  saveSoftware: handler(({ user, body }) => saveSoftware(user, body ?? {})),
  getResolution: handler(({ user }) => getResolution(user)),
  saveResolution: handler(({ user, body }) => saveResolution(user, body ?? {})),
};
