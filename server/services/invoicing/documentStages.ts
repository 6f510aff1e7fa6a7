import { toCents } from '../../../shared/amounts.ts';
import { DianDocument } from '../../model/invoicing/dianDocument.ts';
import { summaryOf } from './invoiceMapping.ts';
import type { DocumentRecord, ListedDocument } from './invoicingChannel.ts';

interface Allowed {
  /** Whoever presses "send" makes a new try, repeats the last one to the letter, or only learns what is known. */
  sending: 'tries' | 'repeats' | 'tells';
  /** Another invoice of the same sale takes place and number of this one, gets a new number, or is refused. */
  invoicingAnew: 'replaces' | 'follows' | 'refused';
}

/**
 * Where a document stands, and what that allows. No sale may get two accepted invoices, no number two documents, and
 * no number is skipped without need.
 */
export const STAGES = {
  /** It has never left this server. */
  unsent: { sending: 'tries', invoicingAnew: 'replaces' },
  /** Its only try was refused: nobody has it, and its number is free. */
  refused: { sending: 'tries', invoicingAnew: 'replaces' },
  /** Somebody may have it: an answer was lost, told of an error, or refused what may have been accepted before. */
  unclear: { sending: 'repeats', invoicingAnew: 'refused' },
  /** The billing service has it, and the tax authority has yet to decide. */
  underWay: { sending: 'tells', invoicingAnew: 'refused' },
  accepted: { sending: 'tells', invoicingAnew: 'refused' },
  /** Accepted, and taken back with credit notes. */
  credited: { sending: 'tells', invoicingAnew: 'follows' },
} as const satisfies Record<string, Allowed>;

/** READY was the word of earlier versions for what the billing service did not find. */
const UNCLEAR = ['SENDING', 'ERROR', 'REJECTED', 'READY'];

type Progress = Pick<DocumentRecord, 'sent_at' | 'status' | 'is_submitted'>;

export function stageOf({ sent_at, status, is_submitted }: Progress) {
  if (!sent_at) return 'unsent';
  if (status === 'ACCEPTED') return 'accepted';
  if (status === 'REJECTED' && !is_submitted) return 'refused';
  return UNCLEAR.includes(status) ? 'unclear' : 'underWay';
}

/** Until it is known whether it did, or was refused. */
export const mayHaveArrived = (document: Progress) => STAGES[stageOf(document)].sending !== 'tries';

/** Also looks for the credit notes of accepted invoices. */
export async function findStages(invoices: ListedDocument[]) {
  const accepted = invoices.filter(invoice => stageOf(invoice) === 'accepted');
  const credited = await findCredited(accepted, note => stageOf(note) === 'accepted');
  return invoices.map(invoice => {
    const stage: keyof typeof STAGES = credited.has(invoice) ? 'credited' : stageOf(invoice);
    return { invoice, stage };
  });
}

/**
 * The invoices that credit notes take back altogether. One can also take back a part, and then the rest stays invoiced.
 * What was only tried out takes back nothing.
 */
export async function findCredited(invoices: ListedDocument[], counts: (note: Progress) => boolean) {
  if (invoices.length === 0) return new Set<ListedDocument>();
  const keys = invoices.map(({ dian_document_id }) => dian_document_id);
  const notes = await DianDocument.findAll({
    where: { corrected_document_id: keys, document_type: 'CREDIT_NOTE' },
    without: ['files'],
  });
  const notesOn = Map.groupBy(
    notes.filter(counts),
    note => `${note.corrected_document_id} ${note.environment}`,
  );
  return new Set(
    invoices.filter(invoice => {
      const own = notesOn.get(`${invoice.dian_document_id} ${invoice.environment}`) ?? [];
      const credited = own.reduce((sum, note) => sum + summaryOf(note).total_amount, 0);
      const left = toCents(summaryOf(invoice).total_amount) - toCents(credited);
      // A cent is what the rounding of several notes can cost.
      return own.length > 0 && left <= 1;
    }),
  );
}
