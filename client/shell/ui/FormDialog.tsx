import { type FormEvent, type ReactNode, useId } from 'react';
import type { Loading } from '../records/lists.ts';
import { useTexts } from '../texts/useTexts.ts';
import { Button } from './Button.tsx';
import { Dialog } from './Dialog.tsx';
import { Failure, Skeleton } from './Signs.tsx';

interface FormDialogProps {
  title: string;
  note?: string;
  /** What the button says that stores the form. */
  submit: string;
  isBusy: boolean;
  /** False while there is nothing yet that could be stored. */
  isReady?: boolean;
  onSubmit: () => void;
  onClose: () => void;
  /** Where closing leads to, for a form that has to be answered: nobody leaves it by chance. */
  wayOut?: string | undefined;
  isFirm?: boolean;
  className?: string;
  /** The record that the form changes. Until it has been read, nothing can be stored. */
  record?: Loading | undefined;
  children: ReactNode;
}

/** A form in a dialog, for a new record or for one that is there. */
export function FormDialog(props: FormDialogProps) {
  const { title, note, submit, isBusy, isReady = true, onSubmit, onClose, wayOut, record, children } = props;
  const { t } = useTexts();
  const form = useId();
  const isLoaded = !record || record.isSuccess;
  const maySend = isLoaded && isReady && !isBusy;
  const close = () => isBusy || onClose();
  const send = (event: FormEvent) => {
    event.preventDefault();
    // A dialog may stand inside the form of another one.
    event.stopPropagation();
    if (maySend) onSubmit();
  };
  return (
    <Dialog
      title={title}
      isOpen
      onClose={wayOut ? undefined : close}
      isFirm={props.isFirm}
      className={props.className}
      footer={
        <>
          <Button onClick={close} disabled={isBusy}>
            {wayOut ?? t('common.cancel')}
          </Button>
          <Button kind="primary" type="submit" form={form} isBusy={isBusy} disabled={!isLoaded || !isReady}>
            {submit}
          </Button>
        </>
      }
    >
      {record?.error ? (
        <Failure
          message={record.error.message}
          isRetrying={record.isFetching}
          onRetry={() => record.refetch()}
        />
      ) : (
        <form id={form} className="form" onSubmit={send} noValidate>
          {note && <p className="note whole">{note}</p>}
          {isLoaded ? children : ['40%', '70%', '55%'].map(width => <Skeleton key={width} width={width} />)}
        </form>
      )}
    </Dialog>
  );
}
