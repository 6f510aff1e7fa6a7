import type { ReactNode } from 'react';
import { useOutboxMutation } from '../outbox/useOutboxMutation.ts';
import { useTexts } from '../texts/useTexts.ts';
import { ConfirmationDialog } from '../ui/Dialog.tsx';

interface RecordRemovalProps {
  path: string;
  id: number;
  name: string;
  texts: {
    remove: string;
    removeNote: (name: string) => string;
    removed: string;
    removedNote: string;
    notRemoved: string;
  };
  /** Consequences for other records. */
  children?: ReactNode;
  onClose: () => void;
}

/** Asks for confirmation, then deletes a record. */
export function RecordRemoval({ path, id, name, texts, children, onClose }: RecordRemovalProps) {
  const { t } = useTexts();
  const removal = useOutboxMutation({
    change: () => ({ method: 'DELETE', path: `${path}/${id}` }),
    title: `${texts.remove}: ${name}`,
    done: texts.removed,
    doneNote: texts.removedNote,
    failed: texts.notRemoved,
    onDone: onClose,
  });
  return (
    <ConfirmationDialog
      title={texts.remove}
      action={t('common.delete')}
      saving={removal}
      onClose={onClose}
      onConfirm={() => removal.mutate(undefined)}
    >
      {texts.removeNote(name)} {children}
    </ConfirmationDialog>
  );
}
