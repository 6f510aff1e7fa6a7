import { useMutation } from '@tanstack/react-query';
import { type FormEvent, useState } from 'react';
import { toastService } from '../shell/notifications.ts';
import { useTexts } from '../shell/texts/useTexts.ts';
import { Button } from '../shell/ui/Button.tsx';
import { Dialog } from '../shell/ui/Dialog.tsx';
import { TextField } from '../shell/ui/Field.tsx';
import { authApi } from './authApi.ts';
import type { LoginCompany } from './loginCompanies.ts';

interface CompanyStateDialogProps {
  company: LoginCompany;
  onChanged: () => Promise<void>;
  onClose: () => void;
}

/** Takes a company out of service, or back into it, in the name of one of its administrators. */
export default function CompanyStateDialog({ company, onChanged, onClose }: CompanyStateDialogProps) {
  const { t } = useTexts();
  const [email, setEmail] = useState('');
  const [password, setPassword] = useState('');
  const action = company.is_active ? 'deactivate' : 'reactivate';

  const change = useMutation({
    mutationFn: () => authApi.setLoginCompanyState(company.company_id, action, { email, password }),
    onSuccess: async () => {
      const [title, note] = company.is_active
        ? (['auth.login.companyDeactivated', 'auth.login.companyDeactivatedDesc'] as const)
        : (['auth.login.companyReactivated', 'auth.login.companyReactivatedDesc'] as const);
      toastService.success(t(title), t(note));
      await onChanged();
    },
    onError: error => {
      const reason = error.message || t('auth.login.companyActionFailedDesc');
      toastService.error(t('auth.login.companyActionFailed'), reason);
      setPassword('');
    },
  });
  const send = (event: FormEvent) => {
    event.preventDefault();
    change.mutate();
  };
  const close = () => change.isPending || onClose();

  return (
    <Dialog
      title={t(company.is_active ? 'auth.login.deactivateCompany' : 'auth.login.reactivateCompany')}
      isOpen
      onClose={close}
      footer={
        <>
          <Button onClick={close} disabled={change.isPending}>
            {t('common.cancel')}
          </Button>
          <Button
            kind="primary"
            tone={company.is_active ? 'bad' : undefined}
            type="submit"
            form="company-state"
            isBusy={change.isPending}
          >
            {t(`auth.login.${action}`)}
          </Button>
        </>
      }
    >
      <form id="company-state" className="form" onSubmit={send}>
        <p className="note whole">{t('auth.login.companyActionCredentials', { name: company.name })}</p>
        <TextField
          isWhole
          label={t('auth.login.adminEmail')}
          type="email"
          required
          value={email}
          onChange={event => setEmail(event.target.value)}
        />
        <TextField
          isWhole
          label={t('auth.login.adminPassword')}
          type="password"
          required
          value={password}
          onChange={event => setPassword(event.target.value)}
        />
      </form>
    </Dialog>
  );
}
