import { type InputEvent, useEffect, useState } from 'react';
import { useTexts } from '../texts/useTexts.ts';

type TextControl = HTMLInputElement | HTMLTextAreaElement;

/**
 * Length limit of a field. A longer text stays as it was typed, with a message, and `focusTooLongText` finds it. The
 * `maxLength` of the browser would cut it without a word, and a second telephone number would be lost.
 */
export function useLengthError(maxLength = Number.POSITIVE_INFINITY) {
  const { t } = useTexts();
  const message = t('validation.maxLength', { max: maxLength });
  /** The control while its text is too long. Only typed texts are checked, because stored ones may be longer. */
  const [tooLong, setTooLong] = useState<TextControl>();
  const check = (control: TextControl) => {
    // The server removes surrounding blanks.
    const isTooLong = control.value.trim().length > maxLength;
    control.setCustomValidity(isTooLong ? message : '');
    setTooLong(isTooLong ? control : undefined);
  };
  useEffect(() => {
    // The form may have replaced the text.
    if (tooLong) check(tooLong);
  });
  return {
    lengthError: tooLong && message,
    checkLength: ({ target }: InputEvent) => check(target as TextControl),
  };
}

/** Focuses the first field of a form whose text is too long. Returns false if there is none. */
export function focusTooLongText(form: HTMLFormElement | null): boolean {
  const control = [...(form?.elements ?? [])].find(element => (element as TextControl).validity?.customError);
  (control as TextControl | undefined)?.focus();
  return control !== undefined;
}
