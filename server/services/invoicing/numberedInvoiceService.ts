import { isDeepStrictEqual } from 'node:util';
import { db } from '../../lib/database.ts';
import { HttpError } from '../../lib/errors.ts';
import { not } from '../../lib/model/conditions.ts';
import { DianDocument } from '../../model/invoicing/dianDocument.ts';
import type { RequestUser } from '../access/requestUser.ts';
import { requireCompanyForUser } from './dianBillingService.ts';
import { seriesOf } from './dianDocumentNumbers.ts';
import { lockCompany, newDocumentColumns } from './documentChecks.ts';
import { stageOf } from './documentStages.ts';
import { replyWithFiles } from './invoiceFiles.ts';
import { type InvoiceInput, mapInvoice } from './invoiceMapping.ts';
import { invoicingChannel } from './invoicingChannel.ts';
import { requireReady, storeReadiness } from './readiness.ts';
import { sendOnce } from './submission.ts';

/** Sends an invoice whose number the client assigns itself. Returns the billing service's response. */
export async function sendInvoice(user: RequestUser, input: InvoiceInput) {
  const company = await requireCompanyForUser(user);
  const channel = invoicingChannel();
  if (!channel.isPractice) requireReady(await storeReadiness(company));
  await channel.requireReady(company);
  // Throws for invalid input before a number is used.
  mapInvoice(input);
  const document = await findOrStoreInvoice(company.company_id, input, user.user_id);
  return replyWithFiles(await sendOnce(document));
}

/** Digits of a number that may include its prefix. */
const numberOf = (value: unknown) => Number(String(value ?? '').replace(/\D/g, '')) || null;

/**
 * Finds an identical earlier invoice, so that a repeated request creates no second one. Without a number, only an
 * unsent or unclear invoice counts as a repetition.
 */
function findOrStoreInvoice(companyId: number, payload: InvoiceInput, created_by: number) {
  return db.transaction(async () => {
    const company = await lockCompany(companyId);
    const held_number = numberOf(payload.number);
    const open = held_number ? {} : { status: not('ACCEPTED') };
    const found = await DianDocument.findAll({ where: { ...seriesOf(company), held_number, ...open } });
    const same = found.find(
      document =>
        (held_number || ['unsent', 'unclear'].includes(stageOf(document))) &&
        isDeepStrictEqual(document.payload, payload),
    );
    if (same) return same;
    if (held_number && found.length > 0) {
      throw new HttpError(409, `El número ${held_number} ya es de otra factura.`);
    }
    return DianDocument.create({ ...newDocumentColumns(company, held_number), payload, created_by });
  });
}
