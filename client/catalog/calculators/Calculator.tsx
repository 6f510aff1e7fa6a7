import { type KeyboardEvent, type ReactNode, useEffect, useRef } from 'react';
import { useTexts } from '../../shell/texts/useTexts.ts';
import { Button } from '../../shell/ui/Button.tsx';
import { FormHead } from '../../shell/ui/FormHead.tsx';

export interface CalculatorPanelProps {
  /** False hides the calculator, which keeps the typed values. */
  isOpen: boolean;
  onClose: () => void;
  /** Control that switches to the other calculators of the form. */
  choice?: ReactNode;
}

interface CalculatorProps extends CalculatorPanelProps {
  title: string;
  note?: string;
  /** Label of the button that copies the result into the form. */
  applyLabel: string;
  /** Undefined or 0 while a value is missing. */
  result: number | undefined;
  onUse: (result: number) => void;
  children: ReactNode;
}

/** Calculator inside a form, which copies its result into a field of the form. */
export function Calculator(props: CalculatorProps) {
  const { isOpen, onClose, choice, title, note, applyLabel, result, onUse, children } = props;
  const { t } = useTexts();
  const fieldset = useRef<HTMLFieldSetElement>(null);
  // The calculator may open below the visible part of the dialog.
  useEffect(() => {
    if (isOpen) fieldset.current?.scrollIntoView({ block: 'nearest' });
  }, [isOpen]);
  const applyResult = () => result && onUse(result);
  const onKeyDown = (event: KeyboardEvent) => {
    if (event.key !== 'Enter' || !(event.target instanceof HTMLInputElement)) return;
    // Enter would submit the surrounding form.
    event.preventDefault();
    applyResult();
  };
  return (
    <fieldset
      ref={fieldset}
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
      <Button className="whole" disabled={!result} onClick={applyResult}>
        {applyLabel}
      </Button>
    </fieldset>
  );
}
