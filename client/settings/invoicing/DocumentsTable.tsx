import { FileCheck } from 'lucide-react';
import { useTexts } from '../../shell/texts/useTexts.ts';
import type { Tone } from '../../shell/ui/classes.ts';
import { type Column, DataTable } from '../../shell/ui/DataTable.tsx';
import { Badge, Empty } from '../../shell/ui/Signs.tsx';
import { DocumentActions } from './DocumentActions.tsx';
import { type DianDocument, hasFailed, isAccepted, visibleDocumentErrors } from './documents.ts';
import { MailState } from './MailState.tsx';
import { useInvoicing } from './useInvoicingSetup.ts';

interface DocumentsTableProps {
  /** Invoices are what the company lives on, documents everything that it has tried. */
  kind: 'documents' | 'invoices';
  rows: DianDocument[] | undefined;
}

export function DocumentsTable({ kind, rows }: DocumentsTableProps) {
  const { t } = useTexts();
  const { documents } = useInvoicing();
  const errors = (document: DianDocument) => (
    <Errors texts={visibleDocumentErrors(document)} none={t(`invoicing.${kind}.noErrors`)} />
  );
  const type: Column<DianDocument> = {
    title: t('invoicing.documents.type'),
    cell: document => <span className="code">{document.document_type}</span>,
  };
  const columns: Column<DianDocument>[] = [
    {
      title: t(`invoicing.${kind}.number`),
      place: 'item-cell',
      cell: document => (
        <>
          <strong className="code">{document.full_number || '-'}</strong>
          <div className="note phone-only">
            {document.document_type} · {timeOf(document)}
            {visibleDocumentErrors(document).length > 0 && errors(document)}
            <MailState document={document} />
          </div>
        </>
      ),
    },
    ...(kind === 'documents' ? [type] : []),
    {
      title: t('invoicing.documents.status'),
      place: 'detail',
      cell: document => <Badge {...toneOf(document)}>{document.status}</Badge>,
    },
    {
      title: t('invoicing.documents.date'),
      cell: document => <span className="code">{timeOf(document)}</span>,
    },
    { title: t('invoicing.documents.uuid'), isSpare: true, cell: ({ uuid }) => <Key text={uuid} /> },
    {
      title: t(`invoicing.${kind}.trackId`),
      isSpare: true,
      cell: ({ dian_track_id }) => <Key text={dian_track_id} />,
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
    {
      title: t('common.actions'),
      place: 'row-actions',
      cell: document => <DocumentActions document={document} isInvoice={kind === 'invoices'} />,
    },
  ];
  return (
    <DataTable
      query={{ ...documents, data: rows }}
      columns={columns}
      keyOf={document => document.dian_document_id}
      empty={<Empty icon={FileCheck} title={t(`invoicing.${kind}.none`)} />}
    />
  );
}

const toneOf = (document: DianDocument): { tone?: Tone } => {
  if (hasFailed(document)) return { tone: 'bad' };
  return isAccepted(document) ? { tone: 'good' } : {};
};

function timeOf({ sent_at, created_at }: DianDocument): string {
  const time = sent_at || created_at;
  return time ? new Date(time).toLocaleString([], { dateStyle: 'short', timeStyle: 'short' }) : '-';
}

/** Codes of a hundred signs are there to be copied, not to be read. */
const Key = ({ text }: { text: string | null | undefined }) => (
  <span className="key" title={text ?? ''}>
    {text || '-'}
  </span>
);

function Errors({ texts, none }: { texts: string[]; none: string }) {
  if (texts.length === 0) return <span className="note">{none}</span>;
  return (
    <ul className="errors">
      {texts.map(text => (
        <li key={text} title={text}>
          {text}
        </li>
      ))}
    </ul>
  );
}
