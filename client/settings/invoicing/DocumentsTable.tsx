/*
 * Lists electronic documents with their customer, amount, status, identifiers and problems, and
 * offers actions to users with the right to update. The same table serves the real invoices and
 * the full list with tests; kind selects the texts and the available actions. The caller supplies
 * the rows, while the loading state comes from the documents query in the context. Problems are
 * gathered per document by troublesOf and then turned into readable text by Errors.
 */
import { FileCheck } from 'lucide-react';
import { useMoney } from '../../shell/session/companySettings.ts';
import { useRights } from '../../shell/session/rights.ts';
import { useTexts } from '../../shell/texts/useTexts.ts';
import type { Tone } from '../../shell/ui/classes.ts';
import { type Column, DataTable } from '../../shell/ui/DataTable.tsx';
import { Badge, Empty } from '../../shell/ui/Signs.tsx';
import { formatDeviceTime } from '../../shell/values/times.ts';
import { DocumentActions } from './DocumentActions.tsx';
import {
  type DianDocument,
  dueTextOf,
  hasFailed,
  isAccepted,
  isObsolete,
  isUnanswered,
  isUnsent,
  visibleDocumentErrors,
} from './documents.ts';
import { MailState } from './MailState.tsx';
import { useInvoicingContext } from './useInvoicingSetup.ts';

interface DocumentsTableProps {
  /** The invoices only, or all documents including tests. */
  kind: 'documents' | 'invoices';
  /**
   * Already filtered by the caller. Undefined means that the documents haven't loaded.
   */
  rows: DianDocument[] | undefined;
}

export function DocumentsTable({ kind, rows }: DocumentsTableProps) {
  const { t } = useTexts();
  const { documents } = useInvoicingContext();
  const money = useMoney();
  // Without this right the whole actions column is left out, not just disabled.
  const mayAct = useRights('settings.additionalSettings').update;
  // Collects everything the user should know about a document, in display order: what is due, then
  // the state of sending, then the reported errors. Several can apply at once. The general text
  // for a refusal is added only if nothing else was found, so a failed document doesn't appear as
  // free of errors.
  const troublesOf = (document: DianDocument) => {
    const due = dueTextOf(document, t);
    const troubles = [
      ...(due ? [due] : []),
      ...(isUnsent(document) ? [t(`invoicing.${kind}.unsent`)] : []),
      ...(isUnanswered(document) ? [t('invoicing.documents.unanswered')] : []),
      ...(isObsolete(document) ? [t('invoicing.documents.obsolete')] : []),
      ...visibleDocumentErrors(document),
    ];
    // Not every refusal gives a reason.
    return troubles.length === 0 && hasFailed(document) ? [t('invoicing.documents.refused')] : troubles;
  };
  const errors = (document: DianDocument) => (
    <Errors texts={troublesOf(document)} none={t(`invoicing.${kind}.noErrors`)} />
  );
  // An entry may be false, which is what the actions column becomes for users who may not act.
  const columns: (Column<DianDocument> | false)[] = [
    {
      title: t(`invoicing.${kind}.number`),
      place: 'item-cell',
      // The block for phones repeats the customer, problems and mail state, which also have
      // columns of their own. It checks for problems first, so the text for no errors doesn't
      // appear here, unlike in the errors column. A change to those columns usually belongs here,
      // too.
      cell: document => (
        <>
          <strong className="code">{document.full_number || '-'}</strong>
          {kind === 'documents' && <div className="note">{document.document_type}</div>}
          <div className="note">
            <span className="code">{timeOf(document)}</span>
          </div>
          <div className="note phone-only">
            <Customer document={document} />
            {troublesOf(document).length > 0 && errors(document)}
            <MailState document={document} />
          </div>
        </>
      ),
    },
    { title: t('invoicing.documents.client'), cell: document => <Customer document={document} /> },
    {
      title: t('invoicing.documents.total'),
      place: 'figure',
      isAmount: true,
      // Compares with undefined so that a corrected amount of 0, as after a full correction, is
      // still shown.
      cell: ({ total_amount, corrected_amount }) => (
        <>
          {money(total_amount)}
          {corrected_amount !== undefined && (
            <div className="note">
              {t('invoicing.documents.corrected', { total: money(corrected_amount) })}
            </div>
          )}
        </>
      ),
    },
    {
      title: t('invoicing.documents.status'),
      place: 'detail',
      cell: document => <Badge tone={toneOf(document)}>{document.status}</Badge>,
    },
    {
      title: `${t('invoicing.documents.uuid')}, ${t(`invoicing.${kind}.trackId`)}`,
      isSpare: true,
      cell: ({ uuid, dian_track_id }) => (
        <>
          <LongCode text={uuid} />
          <LongCode text={dian_track_id} />
        </>
      ),
    },
    {
      title: t(`invoicing.${kind}.errors`),
      cell: document => (
        <>
          {errors(document)}
          <MailState document={document} />
        </>
      ),
    },
    mayAct && {
      title: t('common.actions'),
      place: 'row-actions',
      // For invoices, DocumentActions offers the status query alone; signing and sending belong to
      // the full list.
      cell: document => <DocumentActions document={document} isInvoice={kind === 'invoices'} />,
    },
  ];
  // The rows replace the query's data, but its other state is kept, so loading and failure of the
  // shared query show in this table.
  return (
    <DataTable
      query={{ ...documents, data: rows }}
      columns={columns}
      keyOf={document => document.dian_document_id}
      empty={<Empty icon={FileCheck} title={t(`invoicing.${kind}.none`)} />}
    />
  );
}

/**
 * Failure is tested first and wins over acceptance. A document that is neither has no tone.
 */
function toneOf(document: DianDocument): Tone | undefined {
  if (hasFailed(document)) return 'bad';
  return isAccepted(document) ? 'good' : undefined;
}

function timeOf({ sent_at, created_at }: DianDocument): string {
  // The time of creation stands in for documents that haven't been sent. With neither, the column
  // shows a dash.
  const time = sent_at || created_at;
  return time ? formatDeviceTime(time, 'short') : '-';
}

/** Customer name, and number of the invoiced sale. */
const Customer = ({ document: { customer_name, sale } }: { document: DianDocument }) => (
  <>
    <div className="customer">{customer_name}</div>
    {sale && <div className="note code">{sale.invoice_number}</div>}
  </>
);

/** Identifier of about a hundred characters, shortened on screen. Selecting it copies the whole text. */
const LongCode = ({ text }: { text: string | null | undefined }) => (
  <span className="key one-line" title={text ?? ''}>
    {text || '-'}
  </span>
);

function Errors({ texts, none }: { texts: string[]; none: string }) {
  const { explain } = useTexts();
  if (texts.length === 0) return <span className="note">{none}</span>;
  // The texts go through explain first, so the line, its tooltip and its key all use the explained
  // wording. The tooltip holds the full text.
  return (
    <ul className="errors">
      {texts.map(explain).map(text => (
        <li key={text} className="two-lines" title={text}>
          {text}
        </li>
      ))}
    </ul>
  );
}
