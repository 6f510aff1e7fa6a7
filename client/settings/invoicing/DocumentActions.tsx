import { useMutation } from '@tanstack/react-query';
import { PenLine, RotateCw, Send } from 'lucide-react';
import { useState } from 'react';
import { toastService } from '../../shell/notifications.ts';
import { readNow } from '../../shell/records/useReading.ts';
import { useTexts } from '../../shell/texts/useTexts.ts';
import { type RowAction, RowActions } from '../../shell/ui/RowActions.tsx';
import { DIAN_WORDS } from './configuration.ts';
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
  const { stored, documents, isReady, actingOn, runDocumentAction, checkZipKeyStatus } = useInvoicing();
  const [isAsking, ask] = useState(false);
  const { dian_document_id: id, dian_track_id: trackId, zip_file_name, sent_at } = document;
  const send = () => runDocumentAction.mutate({ id, action: 'send' });
  // Another window may have gone to production since. Where that cannot be read, nothing is done.
  const sending = useMutation({
    mutationFn: () => readNow(stored),
    onSuccess: ({ environment }) => {
      if (environment === 'HABILITATION') return send();
      ask(true);
      // Its sale may have changed since the list was read.
      void documents.refetch();
    },
    onError: ({ message }) => toastService.error(DIAN_WORDS.failed, message),
  });
  const isDisabled = sending.isPending || actingOn === id || (!isReady && !isInvoice);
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
            onChoose: () => sending.mutate(),
          },
          zip_file_name ? byZipKey : byDocument,
        ]}
      />
      {isAsking && <SendingDialog document={document} onConfirm={send} onClose={() => ask(false)} />}
    </>
  );
}
