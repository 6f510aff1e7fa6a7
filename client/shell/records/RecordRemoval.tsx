import { request } from '../session/api.ts';
import { useTexts } from '../texts/useTexts.ts';
import { ConfirmationDialog } from '../ui/Dialog.tsx';
import { useChange } from './changes.ts';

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
  /** Other lists that show the record. */
  shownIn?: string[] | undefined;
  onClose: () => void;
}

/** Deletes a record, if it is really meant. */
export function RecordRemoval({ path, id, name, texts, shownIn = [], onClose }: RecordRemovalProps) {
  const { t } = useTexts();
  const removal = useChange({
    change: () => request(`${path}/${id}`, { method: 'DELETE' }),
    refreshes: [path, ...shownIn],
    done: texts.removed,
    doneNote: texts.removedNote,
    failed: texts.notRemoved,
    onDone: onClose,
  });
  return (
    <ConfirmationDialog
      title={texts.remove}
      action={t('common.delete')}
      isBusy={removal.isPending}
      onClose={onClose}
      onConfirm={() => removal.mutate(undefined)}
    >
      {texts.removeNote(name)}
    </ConfirmationDialog>
  );
}
