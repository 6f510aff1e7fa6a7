import { PenLine, RotateCw, Send } from 'lucide-react';
import { useState } from 'react';
import { useTexts } from '../../shell/texts/useTexts.ts';
import { type RowAction, RowActions } from '../../shell/ui/RowActions.tsx';
import type { DianDocument } from './documents.ts';
import { SendingDialog } from './SendingDialog.tsx';
import { useInvoicing } from './useInvoicingSetup.ts';

interface DocumentActionsProps {
  document: DianDocument;
  /** An invoice that is out can only be asked for, whatever the set-up lacks by now. */
  isInvoice: boolean;
}

export function DocumentActions({ document, isInvoice }: DocumentActionsProps) {
  const { t } = useTexts();
  const { documents, isReady, actingOn, runDocumentAction, checkZipKeyStatus } = useInvoicing();
  const [isAsking, ask] = useState(false);
  const { dian_document_id: id, dian_track_id: trackId, zip_file_name, sent_at } = document;
  const isDisabled = actingOn === id || (!isReady && !isInvoice);
  const byZipKey: RowAction = {
    icon: RotateCw,
    label: t('invoicing.tests.zipKey'),
    isDisabled: isDisabled || !trackId,
    onChoose: () => checkZipKeyStatus.mutate({ zipKey: trackId ?? '', id }),
  };
  const byDocument: RowAction = {
    ...byZipKey,
    label: t('invoicing.documents.refreshStatus'),
    // Without a track ID, too: where the answer was lost, only the status tells whether the document arrived.
    isDisabled: isDisabled || !sent_at,
    onChoose: () => runDocumentAction.mutate({ id, action: 'status' }),
  };
  const send = () => runDocumentAction.mutate({ id, action: 'send' });
  const onReal = () => {
    ask(true);
    // Its sale may have changed since the list was read.
    void documents.refetch();
  };
  if (isInvoice) return <RowActions actions={[byDocument]} />;
  return (
    <>
      <RowActions
        actions={[
          {
            icon: PenLine,
            label: t('invoicing.documents.sign'),
            isDisabled,
            onChoose: () => runDocumentAction.mutate({ id, action: 'sign' }),
          },
          {
            icon: Send,
            label: t('invoicing.documents.send'),
            isDisabled,
            onChoose: () => runDocumentAction.mutate({ id, action: 'send', onReal }),
          },
          zip_file_name ? byZipKey : byDocument,
        ]}
      />
      {isAsking && <SendingDialog document={document} onConfirm={send} onClose={() => ask(false)} />}
    </>
  );
}
