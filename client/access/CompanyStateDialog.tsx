import { useState } from 'react';
import { useChange } from '../shell/records/changes.ts';
import { useTexts } from '../shell/texts/useTexts.ts';
import { TextField } from '../shell/ui/Field.tsx';
import { FormDialog } from '../shell/ui/FormDialog.tsx';
import { authApi } from './authApi.ts';
import type { LoginCompany } from './loginCompanies.ts';

const DEACTIVATION = {
  action: 'deactivate',
  title: 'auth.login.deactivateCompany',
  done: 'auth.login.companyDeactivated',
  doneNote: 'auth.login.companyDeactivatedDesc',
  tone: 'bad',
} as const;
const REACTIVATION = {
  action: 'reactivate',
  title: 'auth.login.reactivateCompany',
  done: 'auth.login.companyReactivated',
  doneNote: 'auth.login.companyReactivatedDesc',
  tone: undefined,
} as const;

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
  const { action, title, done, doneNote, tone } = company.is_active ? DEACTIVATION : REACTIVATION;
  const change = useChange({
    change: async () => {
      const answer = await authApi.setLoginCompanyState(company.company_id, action, { email, password });
      await onChanged();
      return answer;
    },
    refreshes: [],
    done: t(done),
    doneNote: t(doneNote),
    failed: t('auth.login.companyActionFailed'),
    onRefused: () => {
      setPassword('');
      return false;
    },
  });

  return (
    <FormDialog
      title={t(title)}
      note={t('auth.login.companyActionCredentials', { name: company.name })}
      submit={t(`auth.login.${action}`)}
      tone={tone}
      isBusy={change.isPending}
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
