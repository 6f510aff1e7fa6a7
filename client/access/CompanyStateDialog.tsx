import { useState } from 'react';
import { useDeed } from '../shell/records/changes.ts';
import { useTexts } from '../shell/texts/useTexts.ts';
import { TextField } from '../shell/ui/Field.tsx';
import { FormDialog } from '../shell/ui/FormDialog.tsx';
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
  const outcome = company.is_active ? 'companyDeactivated' : 'companyReactivated';
  const askForIt = async () => {
    await authApi.setLoginCompanyState(company.company_id, action, { email, password });
    await onChanged();
  };
  const change = useDeed(askForIt, {
    done: t(`auth.login.${outcome}`),
    doneNote: t(`auth.login.${outcome}Desc`),
    failed: t('auth.login.companyActionFailed'),
    onRefused: () => {
      setPassword('');
      return false;
    },
  });

  return (
    <FormDialog
      title={t(`auth.login.${action}Company`)}
      note={t('auth.login.companyActionCredentials', { name: company.name })}
      submit={t(`auth.login.${action}`)}
      tone={company.is_active ? 'bad' : undefined}
      saving={change}
      isReady={email !== '' && password !== ''}
      onSubmit={() => change.mutate(undefined)}
      onClose={onClose}
    >
      <TextField
        isWhole
        label={t('auth.login.adminEmail')}
        type="email"
        value={email}
        onChange={event => setEmail(event.target.value)}
      />
      <TextField
        isWhole
        label={t('auth.login.adminPassword')}
        type="password"
        value={password}
        onChange={event => setPassword(event.target.value)}
      />
    </FormDialog>
  );
}
