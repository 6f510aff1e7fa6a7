import type { UseQueryResult } from '@tanstack/react-query';
import { type FormEvent, type ReactNode, useId } from 'react';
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
  onSubmit: () => void;
  onClose: () => void;
  /** The record that the form changes. Until it has been read, nothing can be stored. */
  record?: Pick<UseQueryResult, 'isSuccess' | 'error' | 'isFetching' | 'refetch'> | undefined;
  children: ReactNode;
}

/** A form in a dialog, for a new record or for one that is there. */
export function FormDialog(props: FormDialogProps) {
  const { title, note, submit, isBusy, onSubmit, onClose, record, children } = props;
  const { t } = useTexts();
  const form = useId();
  const isLoaded = !record || record.isSuccess;
  const close = () => isBusy || onClose();
  const send = (event: FormEvent) => {
    event.preventDefault();
    // A dialog may stand inside the form of another one.
    event.stopPropagation();
    if (isLoaded && !isBusy) onSubmit();
  };
  return (
    <Dialog
      title={title}
      isOpen
      onClose={close}
      footer={
        <>
          <Button onClick={close} disabled={isBusy}>
            {t('common.cancel')}
          </Button>
          <Button kind="primary" type="submit" form={form} isBusy={isBusy} disabled={!isLoaded}>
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
