import { toCents } from '../../../shared/amounts.ts';
import { DianDocument } from '../../model/invoicing/dianDocument.ts';
import { summaryOf } from './invoiceMapping.ts';
import type { DocumentRecord, ListedDocument } from './invoicingChannel.ts';

interface StageRules {
  /** Effect of "send": sends a new attempt, resends the previous one unchanged, or only queries the status. */
  onSend: 'send' | 'resend' | 'query';
  /**
   * Effect on a new invoice for the same sale: it replaces this one and takes its number, gets a new number, or is
   * refused.
   */
  onNewInvoice: 'replace' | 'allow' | 'refuse';
}

/**
 * State machine of a document: its stages, and what each allows. Guarantees at most one accepted invoice per sale and
 * one document per number, and avoids gaps in the numbers.
 */
export const STAGES = {
  /** Never sent. */
  unsent: { onSend: 'send', onNewInvoice: 'replace' },
  /** The only attempt was refused. The billing service does not have the document, and its number is free. */
  refused: { onSend: 'send', onNewInvoice: 'replace' },
  /**
   * Possibly sent: the response was lost, reported an error, or refused a resent document whose first attempt may have
   * arrived.
   */
  unclear: { onSend: 'resend', onNewInvoice: 'refuse' },
  /** Received by the billing service. The tax authority has not decided yet. */
  underWay: { onSend: 'query', onNewInvoice: 'refuse' },
  accepted: { onSend: 'query', onNewInvoice: 'refuse' },
  /** Accepted, and completely reversed by credit notes. */
  credited: { onSend: 'query', onNewInvoice: 'allow' },
} as const satisfies Record<string, StageRules>;

/**
 * NOT_FOUND: the billing service says that it does not have a document that is not needed any more. Earlier versions
 * stored READY for documents that it did not find.
 */
export const UNCLEAR_STATUSES = ['SENDING', 'ERROR', 'REJECTED', 'READY', 'NOT_FOUND'];

type SendingState = Pick<DocumentRecord, 'sent_at' | 'status' | 'is_submitted'>;

export function stageOf({ sent_at, status, is_submitted }: SendingState) {
  if (!sent_at) return 'unsent';
  if (status === 'ACCEPTED') return 'accepted';
  if (status === 'REJECTED' && !is_submitted) return 'refused';
  return UNCLEAR_STATUSES.includes(status) ? 'unclear' : 'underWay';
}

export const isAccepted = (document: SendingState) => stageOf(document) === 'accepted';

/** True until the billing service has certainly not received the document, or has refused it. */
export const mayHaveArrived = (document: SendingState) => STAGES[stageOf(document)].onSend !== 'send';

/** Stages of invoices, including `credited`, which depends on their credit notes. */
export async function findStages(invoices: ListedDocument[]) {
  const accepted = invoices.filter(isAccepted);
  const remainders = await findRemainders(accepted, isAccepted);
  return invoices.map(invoice => {
    const remainder = remainders.get(invoice);
    const stage: keyof typeof STAGES = isNothing(remainder) ? 'credited' : stageOf(invoice);
    return { invoice, stage, remainder };
  });
}

export type StagedInvoice = Awaited<ReturnType<typeof findStages>>[number];

/** True if credit notes reverse all of an invoice. One cent of difference can result from rounding several notes. */
export const isNothing = (remainder: number | undefined) => remainder !== undefined && remainder <= 1;

/**
 * What notes leave of their invoices, in cents: credit notes take from them, accepted debit notes add to them. A partly
 * credited invoice stays valid. Notes only count in the environment of their invoice, so a test reverses no real invoice.
 */
export async function findRemainders(invoices: ListedDocument[], counts: (note: ListedDocument) => boolean) {
  if (invoices.length === 0) return new Map<ListedDocument, number>();
  const keys = invoices.map(({ dian_document_id }) => dian_document_id);
  const notes = await DianDocument.findAll({
    where: { corrected_document_id: keys },
    without: ['files'],
  });
  const isCredit = ({ document_type }: ListedDocument) => document_type === 'CREDIT_NOTE';
  const notesOn = Map.groupBy(
    notes.filter(note => counts(note) && (isCredit(note) || isAccepted(note))),
    note => `${note.corrected_document_id} ${note.environment}`,
  );
  const changeBy = (note: ListedDocument) =>
    toCents(summaryOf(note).total_amount) * (isCredit(note) ? -1 : 1);
  return new Map(
    invoices.flatMap(invoice => {
      const own = notesOn.get(`${invoice.dian_document_id} ${invoice.environment}`);
      const total = toCents(summaryOf(invoice).total_amount);
      return own ? [[invoice, own.reduce((left, note) => left + changeBy(note), total)]] : [];
    }),
  );
}
