import { type ComponentProps, type SubmitEvent, useEffect, useRef } from 'react';
import type { Saving } from './Dialog.tsx';
import { focusTooLongText } from './useLengthError.ts';

interface FormProps extends ComponentProps<'form'> {
  saving?: Saving | undefined;
}

/**
 * Form that cannot be changed while it is being sent: text typed meanwhile would not be stored. `className` is that of
 * its fields.
 */
export function Form({ saving, className, onSubmit, children, ...more }: FormProps) {
  const { isPending = false, isSuccess = false } = saving ?? {};
  const fields = useRef<HTMLFieldSetElement>(null);
  const sender = useRef<Element>(null);
  // Disabling an element takes the focus from it.
  // biome-ignore lint/correctness/useExhaustiveDependencies: only the end of a request can return the focus
  useEffect(() => {
    if (!isPending && !isSuccess) returnFocus(fields.current, sender.current);
  }, [isPending]);
  const submit = (event: SubmitEvent<HTMLFormElement>) => {
    event.preventDefault();
    // React would also submit a form whose dialog renders this one.
    event.stopPropagation();
    if (focusTooLongText(event.currentTarget)) return;
    const { activeElement } = document;
    // Safari does not focus a button that is pressed.
    sender.current = activeElement?.matches('button, input, select, textarea')
      ? activeElement
      : event.nativeEvent.submitter;
    onSubmit?.(event);
  };
  return (
    <form noValidate {...more} onSubmit={submit}>
      <fieldset ref={fields} className={className} disabled={isPending}>
        {children}
      </fieldset>
    </form>
  );
}

/**
 * After a refusal, moves the focus to the refused field, or else to where the form was sent from, so that Enter submits
 * it again.
 */
function returnFocus(fields: Element | null, sender: Element | null) {
  // The last one: after a refused sign-in, the password has to be typed again.
  const refused = [...(fields?.querySelectorAll('[aria-invalid="true"]') ?? [])].at(-1);
  const target = refused ?? sender;
  const { activeElement } = document;
  // After a quick response, the sender still has the focus. Another control has it if the user has gone on meanwhile.
  const hasWaited = activeElement === sender || activeElement?.contains(target);
  if (target instanceof HTMLElement && hasWaited) target.focus();
}
