import { DianDocument } from '../../model/invoicing/dianDocument.ts';
import { toCents } from '../../utils/amounts.ts';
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

export type Progress = Pick<DocumentRecord, 'sent_at' | 'status' | 'is_submitted'>;

export function stageOf({ sent_at, status, is_submitted }: Progress) {
  if (!sent_at) return 'unsent';
  if (status === 'ACCEPTED') return 'accepted';
  if (status === 'REJECTED' && !is_submitted) return 'refused';
  return UNCLEAR.includes(status) ? 'unclear' : 'underWay';
}

/** Also looks for the credit notes of an accepted invoice. */
export async function findStage(document: ListedDocument): Promise<keyof typeof STAGES> {
  const stage = stageOf(document);
  return stage === 'accepted' && (await isTakenBack(document)) ? 'credited' : stage;
}

/** A note can also take back a part, and then the rest stays invoiced. One that was only tried out takes back nothing. */
async function isTakenBack(invoice: ListedDocument): Promise<boolean> {
  const notes = await DianDocument.findAll({
    where: {
      corrected_document_id: invoice.dian_document_id,
      document_type: 'CREDIT_NOTE',
      status: 'ACCEPTED',
      environment: invoice.environment,
    },
    without: ['files'],
  });
  const credited = notes.reduce((sum, note) => sum + summaryOf(note).total_amount, 0);
  const left = toCents(summaryOf(invoice).total_amount) - toCents(credited);
  // A cent is what the rounding of several notes can cost.
  return notes.length > 0 && left <= 1;
}
