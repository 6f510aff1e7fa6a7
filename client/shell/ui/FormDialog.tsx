import { type FormEvent, type ReactNode, useEffect, useId, useRef } from 'react';
import type { Reading } from '../records/lists.ts';
import { useTexts } from '../texts/useTexts.ts';
import { Button } from './Button.tsx';
import type { Tone } from './classes.ts';
import { Dialog, type Saving } from './Dialog.tsx';
import { Failure, Notice, SkeletonLines } from './Signs.tsx';

interface FormDialogProps {
  title: string;
  /** What the dialog is for, read out by screen readers only. */
  description?: string;
  note?: string;
  /** What the button says that stores the form. */
  submit: string;
  /** Says that storing it does harm. */
  tone?: Tone | undefined;
  saving?: Saving;
  /** False while there is nothing yet that could be stored. */
  isReady?: boolean;
  onSubmit: () => void;
  onClose: () => void;
  /** Where closing leads to, for a form that has to be answered: nobody leaves it by chance. */
  wayOut?: string | undefined;
  /** What the button says that closes it, where closing takes nothing back. */
  closing?: string;
  className?: string;
  /** The record that the form changes. Until it has been read, nothing can be stored. */
  record?: Reading<unknown> | undefined;
  children: ReactNode;
}

/**
 * Whoever opens a form wants to write, and the close button before it would take the first key. Writing begins in the
 * field with `data-first`, or else in the first one. Fingers press the field that they want: a keyboard on the screen
 * would move it away.
 */
export function useFocusOnFields(areThere: boolean) {
  const form = useRef<HTMLFormElement>(null);
  useEffect(() => {
    const hasKeys = matchMedia('(pointer: fine)').matches;
    if (!areThere || !hasKeys || form.current?.contains(document.activeElement)) return;
    const findField = (selector: string) => form.current?.querySelector<HTMLElement>(selector);
    const field =
      findField('[data-first]') ?? findField(':is(input:not([type=radio]), select, textarea):enabled');
    // A form that was read writes its values right after this, and that would undo what the focus selects.
    queueMicrotask(() => field?.focus());
  }, [areThere]);
  return form;
}

/** A form in a dialog, for a new record or for one that is there. */
export function FormDialog(props: FormDialogProps) {
  const { title, note, submit, tone, saving, isReady = true } = props;
  const { onSubmit, onClose, wayOut, closing, record, children } = props;
  const { t } = useTexts();
  const form = useId();
  const isLoaded = !record || record.data !== undefined;
  const canBeStored = isLoaded && isReady;
  const fields = useFocusOnFields(isLoaded);
  const { isPending: isBusy, isLost } = saving ?? { isPending: false };
  const mayClose = !isBusy || isLost || closing !== undefined;
  const close = () => mayClose && onClose();
  const send = (event: FormEvent) => {
    event.preventDefault();
    // A dialog may stand inside the form of another one.
    event.stopPropagation();
    if (!canBeStored || isBusy) return;
    const undecided = fields.current?.querySelector<HTMLElement>('[data-undecided]');
    if (!undecided) return onSubmit();
    undecided.focus();
    undecided.click();
  };
  return (
    <Dialog
      title={title}
      description={props.description}
      onClose={wayOut ? undefined : close}
      className={props.className}
      footer={
        <>
          <Button onClick={close} disabled={!mayClose}>
            {wayOut ?? closing ?? t('common.cancel')}
          </Button>
          <Button
            kind="primary"
            tone={tone}
            type="submit"
            form={form}
            isBusy={isBusy}
            disabled={!canBeStored}
          >
            {submit}
          </Button>
        </>
      }
    >
      {!isLoaded && record.error ? (
        <Failure of={record} />
      ) : (
        <form ref={fields} id={form} className="form" onSubmit={send} noValidate>
          {note && <p className="note whole">{note}</p>}
          {isLoaded ? children : <SkeletonLines />}
          {isLost && (
            <div className="whole in-sight">
              <Notice tone="warn">{t('sent.unknown')}</Notice>
            </div>
          )}
        </form>
      )}
    </Dialog>
  );
}
