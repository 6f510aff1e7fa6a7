import { X } from 'lucide-react';
import { AlertDialog as Alert, Dialog as Window } from 'radix-ui';
import { type ReactNode, useRef } from 'react';
import { useTexts } from '../texts/useTexts.ts';
import { Button, IconButton } from './Button.tsx';
import { classes } from './classes.ts';

interface DialogProps {
  title: string;
  isOpen: boolean;
  onClose: () => void;
  children: ReactNode;
  /** The buttons that end it, the next step last. */
  footer?: ReactNode;
  /** A sheet holds on to the right edge and leaves the page in sight. */
  isSheet?: boolean;
}

/** Radix gives the focus back to a trigger of its own only, and here any button may open a dialog. */
function useFocusReturn() {
  const opener = useRef<Element>(null);
  return {
    onOpenAutoFocus: () => {
      opener.current = document.activeElement;
    },
    onCloseAutoFocus: (event: Event) => {
      event.preventDefault();
      if (opener.current instanceof HTMLElement) opener.current.focus();
    },
  };
}

export function Dialog({ title, isOpen, onClose, children, footer, isSheet }: DialogProps) {
  const { t } = useTexts();
  const focusReturn = useFocusReturn();
  return (
    <Window.Root open={isOpen} onOpenChange={open => open || onClose()}>
      <Window.Portal>
        <Window.Overlay className="backdrop" />
        <Window.Content
          className={classes('dialog', isSheet && 'sheet')}
          aria-describedby={undefined}
          {...focusReturn}
        >
          <header>
            <Window.Title className="title">{title}</Window.Title>
            <Window.Close asChild>
              <IconButton icon={X} label={t('common.close')} />
            </Window.Close>
          </header>
          <div className="body">{children}</div>
          {footer && <footer>{footer}</footer>}
        </Window.Content>
      </Window.Portal>
    </Window.Root>
  );
}

interface ConfirmationDialogProps {
  title: string;
  /** What will happen, and whether it can be taken back. */
  children: ReactNode;
  /** The deed itself, as in "Delete". */
  action: string;
  isOpen: boolean;
  isBusy?: boolean;
  onConfirm: () => void;
  onClose: () => void;
}

/** Asks before something is lost. */
export function ConfirmationDialog({
  title,
  children,
  action,
  isOpen,
  isBusy,
  onConfirm,
  onClose,
}: ConfirmationDialogProps) {
  const { t } = useTexts();
  const focusReturn = useFocusReturn();
  return (
    <Alert.Root open={isOpen} onOpenChange={open => open || onClose()}>
      <Alert.Portal>
        <Alert.Overlay className="backdrop" />
        <Alert.Content className="dialog" {...focusReturn}>
          <header>
            <Alert.Title className="title">{title}</Alert.Title>
          </header>
          <Alert.Description className="body">{children}</Alert.Description>
          <footer>
            <Alert.Cancel asChild>
              <Button>{t('common.cancel')}</Button>
            </Alert.Cancel>
            <Button kind="primary" tone="bad" isBusy={isBusy} onClick={onConfirm}>
              {action}
            </Button>
          </footer>
        </Alert.Content>
      </Alert.Portal>
    </Alert.Root>
  );
}
