import { useMutation } from '@tanstack/react-query';
import { PenLine, RotateCw, Send } from 'lucide-react';
import { useState } from 'react';
import { toastService } from '../../shell/notifications.ts';
import { refetchData } from '../../shell/records/useApiQuery.ts';
import { useTexts } from '../../shell/texts/useTexts.ts';
import { type RowAction, RowActions } from '../../shell/ui/RowActions.tsx';
import { DIAN_NOTIFICATIONS } from './configuration.ts';
import type { DianDocument } from './documents.ts';
import { SendConfirmationDialog } from './SendConfirmationDialog.tsx';
import { useInvoicingContext } from './useInvoicingSetup.ts';

interface DocumentActionsProps {
  document: DianDocument;
  /** True in the list of sent invoices, which only offers the status query, even if the configuration is incomplete. */
  isInvoice: boolean;
}

export function DocumentActions({ document, isInvoice }: DocumentActionsProps) {
  const { t } = useTexts();
  const { stored, documents, isReady, actingOn, runDocumentAction, checkZipKeyStatus } =
    useInvoicingContext();
  const [isAsking, ask] = useState(false);
  const {
    dian_document_id: id,
    dian_track_id: trackId,
    zip_file_name,
    sent_at,
    total_amount,
    is_needed,
  } = document;
  const send = () => runDocumentAction.mutate({ id, action: 'send', seen: { total_amount } });
  // Reads the stored environment first, because it may have been switched to production in another window. Without it,
  // nothing is sent.
  const sending = useMutation({
    mutationFn: () => refetchData(stored),
    onSuccess: ({ environment }) => {
      if (environment === 'HABILITATION') return send();
      ask(true);
      // The document's sale may have changed since the list was loaded.
      void documents.refetch();
    },
    onError: ({ message }) => toastService.error(DIAN_NOTIFICATIONS.failed, message),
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
    // Also available without a track ID: if the response was lost, only the status tells whether the document arrived.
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
            isDisabled: isDisabled || !is_needed,
            onChoose: () => runDocumentAction.mutate({ id, action: 'sign' }),
          },
          {
            icon: Send,
            label: t('invoicing.documents.send'),
            isDisabled: isDisabled || !is_needed,
            onChoose: () => sending.mutate(),
          },
          zip_file_name ? byZipKey : byDocument,
        ]}
      />
      {isAsking && <SendConfirmationDialog document={document} onConfirm={send} onClose={() => ask(false)} />}
    </>
  );
}
