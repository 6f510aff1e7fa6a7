/*
 * Draws the toasts that toastService holds, each with a button that dismisses it by its id.
 * Nothing is kept here: the list comes from the service's hook, so a toast stays as long as the
 * service returns it.
 */
import { CircleAlert, CircleCheck, X } from 'lucide-react';
import { toastService } from './notifications.ts';
import { useTexts } from './texts/useTexts.ts';
import { IconButton } from './ui/Button.tsx';
import './notifications.css';

export function ToastViewport() {
  const { t } = useTexts();
  const toasts = toastService.useToasts();
  return (
    <div className="toasts" aria-live="polite">
      {toasts.map(({ id, title, description, variant }) => {
        // Any other variant, or none, gets the check icon and the role 'status', which screen
        // readers announce politely; 'alert' may interrupt.
        const isBad = variant === 'destructive';
        const Icon = isBad ? CircleAlert : CircleCheck;
        return (
          <div key={id} className={`toast ${isBad ? 'bad' : 'good'}`} role={isBad ? 'alert' : 'status'}>
            <Icon aria-hidden />
            <div>
              <strong>{title}</strong>
              {description && <p className="note">{description}</p>}
            </div>
            <IconButton
              icon={X}
              label={t('controls.closeNotification')}
              onClick={() => toastService.dismiss(id)}
            />
          </div>
        );
      })}
    </div>
  );
}
