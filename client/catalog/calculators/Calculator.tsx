import { type KeyboardEvent, type ReactNode, useEffect, useRef } from 'react';
import { useTexts } from '../../shell/texts/useTexts.ts';
import { Button } from '../../shell/ui/Button.tsx';
import { FormHead } from '../../shell/ui/FormHead.tsx';

export interface CalculatorPlace {
  /** What was typed stays while it is closed. */
  isOpen: boolean;
  onClose: () => void;
  /** Leads to the other calculators of the form. */
  choice?: ReactNode;
}

interface CalculatorProps extends CalculatorPlace {
  title: string;
  note?: string;
  /** What the button says that takes the result over into the form. */
  use: string;
  /** None as long as something is missing. */
  result: number | undefined;
  onUse: (result: number) => void;
  children: ReactNode;
}

/** A small calculator in the middle of a form. */
export function Calculator(props: CalculatorProps) {
  const { isOpen, onClose, choice, title, note, use, result, onUse, children } = props;
  const { t } = useTexts();
  const frame = useRef<HTMLFieldSetElement>(null);
  // It may open below the edge of the dialog.
  useEffect(() => {
    if (isOpen) frame.current?.scrollIntoView({ block: 'nearest' });
  }, [isOpen]);
  const takeOver = () => result && onUse(result);
  const onKeyDown = (event: KeyboardEvent) => {
    if (event.key !== 'Enter' || !(event.target instanceof HTMLInputElement)) return;
    // Else the form around it would be sent.
    event.preventDefault();
    takeOver();
  };
  return (
    <fieldset
      ref={frame}
      className="form form-part tray"
      aria-label={title}
      hidden={!isOpen}
      onKeyDown={onKeyDown}
    >
      <FormHead title={title} note={note}>
        <Button onClick={onClose}>{t('common.close')}</Button>
      </FormHead>
      {choice}
      {children}
      <Button className="whole" disabled={!result} onClick={takeOver}>
        {use}
      </Button>
    </fieldset>
  );
}
