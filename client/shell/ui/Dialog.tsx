import { TriangleAlert, X } from 'lucide-react';
import { AlertDialog as Alert, Dialog as Window } from 'radix-ui';
import { type KeyboardEvent, type ReactNode, type SyntheticEvent, useRef, useState } from 'react';
import { useTexts } from '../texts/useTexts.ts';
import { Button, IconButton } from './Button.tsx';
import { classes, type Tone } from './classes.ts';
import { findFrontDialog, useDialogHistoryEntry } from './dialogHistory.ts';
import { moveFocusAfterSubmit, READ_MS } from './guardPresses.ts';
import './dialog.css';

interface DialogProps {
  title: ReactNode;
  /** Purpose of the dialog, for screen readers only. */
  description?: string | undefined;
  /** Undefined for a dialog that cannot be closed. */
  onClose?: (() => void) | undefined;
  children: ReactNode;
  /** The buttons; the next step is the last one. */
  footer?: ReactNode;
  className?: string | undefined;
}

/** The element that had the focus before each dialog opened, also for closed dialogs. */
const openers = new WeakMap<Element, Element | null>();

/** An opener inside a closed dialog no longer exists, so the focus goes to the opener of that dialog. */
function restoreFocus(opener: Element | null) {
  const closed = opener?.isConnected ? null : opener?.closest('.dialog');
  if (closed) return restoreFocus(openers.get(closed) ?? null);
  // A dialog that replaces the closed one has the focus already.
  const next = document.activeElement?.closest('.dialog');
  if (opener instanceof HTMLElement && (!next || next.contains(opener))) opener.focus();
}

/** The focused element. A button that was disabled while its change was saved has lost the focus to its dialog. */
const findOpener = () =>
  document.activeElement === document.body ? (findFrontDialog() ?? null) : document.activeElement;

/** Radix returns the focus only to its own triggers, but any button can open a dialog here. */
function useFocusReturn() {
  // Read at the first render: later, a field may have taken the focus, or a closed dialog removed it.
  const [opener] = useState(findOpener);
  return (event: Event) => {
    event.preventDefault();
    openers.set(event.target as Element, opener);
    restoreFocus(opener);
    moveFocusAfterSubmit();
  };
}

/** Focuses the dialog itself. Radix would focus its first button, which closes it, so that Enter would do so unread. */
function focusDialog(event: Event) {
  event.preventDefault();
  (event.target as HTMLElement).focus();
}

/**
 * Shows the control to which Tab has led, with the note below a field. Radix does not scroll when it continues at the
 * other end of the dialog.
 */
function scrollToFocus({ key, target }: KeyboardEvent) {
  const control = target as Element;
  if (key === 'Tab') (control.closest('.field') ?? control).scrollIntoView({ block: 'nearest' });
}

/** True for notifications and the window bar: pressing them must not close the dialog. */
const isOutsideDialogs = ({ target }: Event) =>
  target instanceof Element && target.closest('.toast, .window-bar') !== null;

/** True if the event changes a form in the dialog: by typing, an option, or a button without a menu. */
function isEdit({ type, target, currentTarget }: SyntheticEvent): boolean {
  if (!(target instanceof Element)) return false;
  // React also passes on events of dialogs that were opened from this one.
  const dialog = target.closest('.dialog');
  if (dialog && dialog !== currentTarget) return false;
  return (
    target.closest(type === 'click' ? '.form button:not([aria-haspopup]), [role=option]' : 'form') !== null
  );
}

/** Dialog that is open while it is mounted. Escape or a press outside closes it, unless input would be lost. */
export function Dialog(props: DialogProps) {
  const { title, description, onClose, children, footer, className } = props;
  const { t } = useTexts();
  const returnFocus = useFocusReturn();
  useDialogHistoryEntry();
  const [openedAt] = useState(() => performance.now());
  const content = useRef<HTMLDivElement>(null);
  const hasEdits = () => content.current?.dataset.edited !== undefined;
  const trackWork = (event: SyntheticEvent) => {
    // An attribute, so that `restoreField` can remove it.
    if (isEdit(event)) content.current?.setAttribute('data-edited', '');
  };
  // A receipt appears long after the click that requested it. A press outside must not close it before it can be read.
  const keepsOpen = (event: Event) =>
    hasEdits() || isOutsideDialogs(event) || performance.now() - openedAt < READ_MS;
  return (
    <Window.Root open onOpenChange={() => onClose?.()}>
      <Window.Portal>
        <Window.Overlay className="backdrop" />
        <Window.Content
          ref={content}
          className={classes('dialog', className)}
          {...(!description && { 'aria-describedby': undefined })}
          onInput={trackWork}
          onClick={trackWork}
          onKeyUp={scrollToFocus}
          onEscapeKeyDown={event => hasEdits() && event.preventDefault()}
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

/** State of a change that is being saved. */
export interface Saving {
  isPending: boolean;
  isSuccess?: boolean;
  /** Set if the response was lost. The user may then close the dialog, because `OutboxNotice` shows the result. */
  lostNote?: string | undefined;
}

interface ConfirmationDialogProps {
  title: string;
  /** Says what will happen, and if it can be undone. */
  children: ReactNode;
  /** Label of the confirming button, as "Delete". */
  action: string;
  /** Destructive by default. */
  tone?: Tone;
  /** False while the data that the user confirms is being loaded. */
  isReady?: boolean;
  saving?: Saving;
  onConfirm: () => void;
  onClose: () => void;
}

/** Asks for confirmation before something is lost. */
export function ConfirmationDialog(props: ConfirmationDialogProps) {
  const { title, children, action, tone = 'bad', isReady = true, saving, onConfirm, onClose } = props;
  const { isPending: isBusy = false, lostNote } = saving ?? {};
  const mustWait = isBusy && !lostNote;
  const { t } = useTexts();
  const returnFocus = useFocusReturn();
  useDialogHistoryEntry();
  return (
    <Alert.Root open onOpenChange={() => mustWait || onClose()}>
      <Alert.Portal>
        <Alert.Overlay className="backdrop" />
        <Alert.Content className="dialog" onKeyUp={scrollToFocus} onCloseAutoFocus={returnFocus}>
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
          <Alert.Description className="body">{lostNote ?? children}</Alert.Description>
          <footer>
            <Alert.Cancel asChild>
              <Button disabled={mustWait}>{t('common.cancel')}</Button>
            </Alert.Cancel>
            <Button
              data-read-first
              kind="primary"
              tone={tone}
              isBusy={isBusy}
              disabled={!isReady}
              onClick={onConfirm}
            >
              {action}
            </Button>
          </footer>
        </Alert.Content>
      </Alert.Portal>
    </Alert.Root>
  );
}
