import { type ReactNode, useEffect, useId, useRef } from 'react';
import type { QueryState } from '../records/lists.ts';
import { useTexts } from '../texts/useTexts.ts';
import { Button } from './Button.tsx';
import type { Tone } from './classes.ts';
import { Dialog, type Saving } from './Dialog.tsx';
import { Form } from './Form.tsx';
import { openUndecidedField } from './openUndecidedField.ts';
import { Failure, Notice, SkeletonLines } from './Signs.tsx';

interface FormDialogProps {
  title: string;
  /** Purpose of the dialog, for screen readers only. */
  description?: string;
  note?: string;
  /** Label of the button that saves the form. */
  submit: string;
  /** Colour of that button, for changes that do harm. */
  tone?: Tone | undefined;
  saving?: Saving;
  /** False while there is nothing to save. */
  isReady?: boolean;
  onSubmit: () => void;
  onClose: () => void;
  /**
   * Label of the button that leaves a form which must be answered. The dialog then cannot be closed in any other way.
   */
  wayOut?: string | undefined;
  /** Label of the closing button, if closing does not undo anything. */
  closing?: string;
  className?: string;
  /** The record that the form changes. The form cannot be saved before it was read. */
  record?: QueryState<unknown> | undefined;
  children: ReactNode;
}

/**
 * Moves the focus to the field with `data-first`, or to the first one: otherwise the closing button before the form
 * would receive the first key. Not on touch screens, where the on-screen keyboard would move the fields away.
 */
export function useFocusOnFields(areThere: boolean) {
  const form = useRef<HTMLFormElement>(null);
  useEffect(() => {
    const hasKeys = matchMedia('(pointer: fine)').matches;
    if (!areThere || !hasKeys || form.current?.contains(document.activeElement)) return;
    const findField = (selector: string) => form.current?.querySelector<HTMLElement>(selector);
    const field =
      findField('[data-first]') ?? findField(':is(input:not([type=radio]), select, textarea):enabled');
    // After reading a record, the form sets its values right after this effect, which would remove the selection.
    queueMicrotask(() => field?.focus());
  }, [areThere]);
  return form;
}

/** Dialog with a form, for a new or an existing record. */
export function FormDialog(props: FormDialogProps) {
  const { title, note, submit, tone, saving, isReady = true } = props;
  const { onSubmit, onClose, wayOut, closing, record, children } = props;
  const { t } = useTexts();
  const form = useId();
  const isLoaded = !record || record.data !== undefined;
  const canBeStored = isLoaded && isReady;
  const fields = useFocusOnFields(isLoaded);
  const { isPending: isBusy, lostNote } = saving ?? { isPending: false };
  const mayClose = !isBusy || lostNote !== undefined || closing !== undefined;
  const close = () => mayClose && onClose();
  const send = () => {
    if (!canBeStored || isBusy) return;
    if (!openUndecidedField(fields.current)) onSubmit();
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
            // Loaded values can be submitted at once, and the second press on "Pay" would book the whole debt.
            data-read-first={record !== undefined}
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
        <Form ref={fields} id={form} className="form" saving={saving} onSubmit={send}>
          {note && <p className="note whole">{note}</p>}
          {isLoaded ? children : <SkeletonLines />}
          {lostNote && (
            <div className="whole in-sight">
              <Notice tone="warn">{lostNote}</Notice>
            </div>
          )}
        </Form>
      )}
    </Dialog>
  );
}
