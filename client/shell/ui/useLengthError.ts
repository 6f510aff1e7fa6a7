import { type InputEvent, useEffect, useState } from 'react';
import { useTexts } from '../texts/useTexts.ts';

type TextControl = HTMLInputElement | HTMLTextAreaElement;

/**
 * Length limit of a field. A longer text stays as it was typed, with a message, and its form cannot be submitted. The
 * `maxLength` of the browser would cut it without a word, and a second telephone number would be lost.
 */
export function useLengthError(maxLength = Number.POSITIVE_INFINITY) {
  const { t } = useTexts();
  /** The control while its text is too long. Only typed texts are checked, because stored ones may be longer. */
  const [tooLong, setTooLong] = useState<TextControl>();
  // The server removes surrounding blanks.
  const isTooLong = ({ value }: TextControl) => value.trim().length > maxLength;
  useEffect(() => {
    if (!tooLong) return;
    // The form may have replaced the text.
    if (!isTooLong(tooLong)) return setTooLong(undefined);
    const { form } = tooLong;
    const refuse = (event: Event) => {
      event.preventDefault();
      event.stopPropagation();
      tooLong.focus();
    };
    form?.addEventListener('submit', refuse, true);
    return () => form?.removeEventListener('submit', refuse, true);
  });
  return {
    lengthError: tooLong && t('validation.maxLength', { max: maxLength }),
    checkLength({ target }: InputEvent) {
      const control = target as TextControl;
      setTooLong(isTooLong(control) ? control : undefined);
    },
  };
}
