import { type ComponentProps, type SubmitEvent, useEffect, useRef } from 'react';
import type { Saving } from './Dialog.tsx';

interface FormProps extends ComponentProps<'form'> {
  saving?: Saving | undefined;
}

/**
 * Form that cannot be changed while it is being sent: text typed meanwhile would not be stored. `className` is that of
 * its fields.
 */
export function Form({ saving, className, onSubmit, children, ...more }: FormProps) {
  const { isPending = false, isSuccess = false } = saving ?? {};
  // Disabling an element takes the focus from it. After a refusal it returns, so that Enter submits the form again.
  const focused = useRef<Element>(null);
  useEffect(() => {
    const { current: element } = focused;
    if (!isPending && !isSuccess && element instanceof HTMLElement) element.focus();
  }, [isPending, isSuccess]);
  const submit = (event: SubmitEvent<HTMLFormElement>) => {
    event.preventDefault();
    focused.current = document.activeElement;
    onSubmit?.(event);
  };
  return (
    <form noValidate {...more} onSubmit={submit}>
      <fieldset className={className} disabled={isPending}>
        {children}
      </fieldset>
    </form>
  );
}
