import { useMutation } from '@tanstack/react-query';
import { type FormEvent, useState } from 'react';
import { toastService } from '../shell/notifications.ts';
import { useTexts } from '../shell/texts/useTexts.ts';
import { Button } from '../shell/ui/Button.tsx';
import { Dialog } from '../shell/ui/Dialog.tsx';
import { TextField } from '../shell/ui/Field.tsx';
import { authApi } from './authApi.ts';
import type { LoginCompany } from './loginCompanies.ts';

interface PasswordRecoveryDialogProps {
  company: LoginCompany;
  /** What the sign-in form has by now. */
  email: string;
  onSent: (email: string) => void;
  onClose: () => void;
}

export default function PasswordRecoveryDialog(props: PasswordRecoveryDialogProps) {
  const { company, onSent, onClose } = props;
  const { t } = useTexts();
  const [email, setEmail] = useState(props.email);
  const recovery = useMutation({
    mutationFn: () => authApi.recoverPassword(company.company_id, email.trim()),
    onSuccess: () => {
      onSent(email.trim());
      toastService.success(t('auth.recovery.sent'), t('auth.recovery.sentDesc'));
      onClose();
    },
    onError: error =>
      toastService.error(t('auth.recovery.failed'), error.message || t('auth.recovery.failedDesc')),
  });
  const send = (event: FormEvent) => {
    event.preventDefault();
    event.stopPropagation();
    recovery.mutate();
  };
  const close = () => recovery.isPending || onClose();

  return (
    <Dialog
      title={t('auth.recovery.title')}
      isOpen
      onClose={close}
      footer={
        <>
          <Button onClick={close} disabled={recovery.isPending}>
            {t('common.cancel')}
          </Button>
          <Button kind="primary" type="submit" form="recovery" isBusy={recovery.isPending}>
            {t('auth.recovery.send')}
          </Button>
        </>
      }
    >
      <form id="recovery" className="form" onSubmit={send}>
        <p className="note whole">{t('auth.recovery.description')}</p>
        <TextField isWhole label={t('auth.recovery.company')} value={company.name} disabled />
        <TextField
          isWhole
          label={t('auth.recovery.email')}
          note={t('auth.recovery.emailNote')}
          type="email"
          required
          value={email}
          onChange={event => setEmail(event.target.value)}
        />
      </form>
    </Dialog>
  );
}
