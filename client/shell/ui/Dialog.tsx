import { TriangleAlert, X } from 'lucide-react';
import { AlertDialog as Alert, Dialog as Window } from 'radix-ui';
import { type ReactNode, type SyntheticEvent, useRef, useState } from 'react';
import { useTexts } from '../texts/useTexts.ts';
import { Button, IconButton } from './Button.tsx';
import { classes, type Tone } from './classes.ts';
import { leaveSubmitted, READ_MS } from './presses.ts';
import { useOwnPlace } from './wayBack.ts';
import './dialog.css';

interface DialogProps {
  title: ReactNode;
  /** What the dialog is for, read out by screen readers only. */
  description?: string | undefined;
  /** Without it nobody can pass the dialog over. */
  onClose?: (() => void) | undefined;
  children: ReactNode;
  /** The buttons that end it, the next step last. */
  footer?: ReactNode;
  className?: string | undefined;
}

/** From where each closed dialog had the focus. */
const openers = new WeakMap<Element, Element | null>();

/** What stood in a closed dialog is gone, so the focus goes to where that dialog had it from. */
function giveFocusBack(opener: Element | null) {
  const closed = opener?.isConnected ? null : opener?.closest('.dialog');
  if (closed) giveFocusBack(openers.get(closed) ?? null);
  else if (opener instanceof HTMLElement) opener.focus();
}

/** Radix gives the focus back to a trigger of its own only, and here any button may open a dialog. */
function useFocusReturn() {
  // Taken down at once: a field of the dialog may grab the focus, or the dialog before it go and leave it nowhere.
  const opener = useRef(document.activeElement);
  return (event: Event) => {
    event.preventDefault();
    openers.set(event.target as Element, opener.current);
    giveFocusBack(opener.current);
    leaveSubmitted();
  };
}

/** Its first button closes it, and Enter would do so unread. */
function focusDialog(event: Event) {
  event.preventDefault();
  (event.target as HTMLElement).focus();
}

/** Whoever closes a notification, or moves the window, is not done with the dialog below. */
const isAbove = ({ target }: Event) =>
  target instanceof Element && target.closest('.toast, .window-bar') !== null;

/** Whether somebody writes in a form of the dialog, or changes it with a button or from a list. */
function isWork({ type, target, currentTarget }: SyntheticEvent): boolean {
  if (!(target instanceof Element)) return false;
  // What happens in a dialog above this one arrives here too.
  const dialog = target.closest('.dialog');
  if (dialog && dialog !== currentTarget) return false;
  return target.closest(type === 'click' ? '.form button, [role=option]' : 'form') !== null;
}

/** Open for as long as it is there. Escape or a press beside it closes it, unless that would throw work away. */
export function Dialog(props: DialogProps) {
  const { title, description, onClose, children, footer, className } = props;
  const { t } = useTexts();
  const returnFocus = useFocusReturn();
  useOwnPlace();
  const [openedAt] = useState(() => performance.now());
  const holdsWork = useRef(false);
  const notice = (event: SyntheticEvent) => {
    if (isWork(event)) holdsWork.current = true;
  };
  // A receipt opens long after the press that asks for it, and has to be read before a press beside it closes it.
  const keepsOpen = (event: Event) =>
    holdsWork.current || isAbove(event) || performance.now() - openedAt < READ_MS;
  return (
    <Window.Root open onOpenChange={() => onClose?.()}>
      <Window.Portal>
        <Window.Overlay className="backdrop" />
        <Window.Content
          className={classes('dialog', className)}
          {...(!description && { 'aria-describedby': undefined })}
          onInput={notice}
          onClick={notice}
          onEscapeKeyDown={event => holdsWork.current && event.preventDefault()}
          onInteractOutside={event => keepsOpen(event) && event.preventDefault()}
          onOpenAutoFocus={focusDialog}
          onCloseAutoFocus={returnFocus}
        >
          <header>
            <Window.Title className="title">{title}</Window.Title>
            {description && <Window.Description className="unseen">{description}</Window.Description>}
            {onClose && (
              <Window.Close asChild>
                <IconButton icon={X} label={t('common.close')} />
              </Window.Close>
            )}
          </header>
          <div className="body">{children}</div>
          {footer && <footer>{footer}</footer>}
        </Window.Content>
      </Window.Portal>
    </Window.Root>
  );
}

/** Something that is being stored. */
export interface Saving {
  isPending: boolean;
  /** Whether its answer was lost. Nobody has to wait for it: what was sent stays in sight. */
  isLost?: boolean;
}

interface ConfirmationDialogProps {
  title: string;
  /** What will happen, and whether it can be taken back. */
  children: ReactNode;
  /** The deed itself, as in "Delete". */
  action: string;
  /** Destructive, unless it says otherwise. */
  tone?: Tone;
  saving?: Saving;
  onConfirm: () => void;
  onClose: () => void;
}

/** Asks before something is lost. */
export function ConfirmationDialog(props: ConfirmationDialogProps) {
  const { title, children, action, tone = 'bad', saving, onConfirm, onClose } = props;
  const { isPending: isBusy = false, isLost = false } = saving ?? {};
  const mustWait = isBusy && !isLost;
  const { t } = useTexts();
  const returnFocus = useFocusReturn();
  useOwnPlace();
  return (
    <Alert.Root open onOpenChange={() => mustWait || onClose()}>
      <Alert.Portal>
        <Alert.Overlay className="backdrop" />
        <Alert.Content className="dialog" onCloseAutoFocus={returnFocus}>
          <header>
            <Alert.Title className="title with-sign">
              {tone === 'bad' && (
                <span className="sign bad">
                  <TriangleAlert aria-hidden />
                </span>
              )}
              {title}
            </Alert.Title>
            <Alert.Cancel asChild>
              <IconButton icon={X} label={t('common.close')} disabled={mustWait} />
            </Alert.Cancel>
          </header>
          <Alert.Description className="body">{isLost ? t('sent.unknown') : children}</Alert.Description>
          <footer>
            <Alert.Cancel asChild>
              <Button disabled={mustWait}>{t('common.cancel')}</Button>
            </Alert.Cancel>
            <Button kind="primary" tone={tone} isBusy={isBusy} onClick={onConfirm}>
              {action}
            </Button>
          </footer>
        </Alert.Content>
      </Alert.Portal>
    </Alert.Root>
  );
}
