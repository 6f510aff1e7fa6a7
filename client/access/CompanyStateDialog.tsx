/*
 * Posts an administrator's e-mail and password to the endpoint that deactivates or reactivates a
 * company. The current is_active flag picks the endpoint, the texts and the tone, so one dialog
 * serves both directions. The typed values flow from the form through watch into the request body,
 * and the callbacks of the mutation then close the dialog, tell the parent or clear the password.
 */
import { useForm } from 'react-hook-form';
import { useNotifyingMutation } from '../shell/outbox/useOutboxMutation.ts';
import { requestPublicly } from '../shell/session/api.ts';
import { useTexts } from '../shell/texts/useTexts.ts';
import { TextField } from '../shell/ui/Field.tsx';
import { FormDialog } from '../shell/ui/FormDialog.tsx';
import type { LoginCompany } from './loginCompanies.ts';

interface CompanyStateDialogProps {
  company: LoginCompany;
  /** Called once the list shows the new state. */
  onChanged: () => void;
  onClose: () => void;
}

/** Deactivates or reactivates a company, with the credentials of one of its administrators. */
export default function CompanyStateDialog({ company, onChanged, onClose }: CompanyStateDialogProps) {
  const { t } = useTexts();
  const form = useForm({ defaultValues: { email: '', password: '' } });
  // Watching both fields renders the dialog again on each change, which keeps isReady and the
  // request body current.
  const { email, password } = form.watch();
  // An active company with the id 7 leads to /auth/login-companies/7/deactivate, an inactive one
  // to .../7/reactivate.
  const action = company.is_active ? 'deactivate' : 'reactivate';
  const outcome = company.is_active ? 'companyDeactivated' : 'companyReactivated';
  const requestChange = () =>
    requestPublicly(`/auth/login-companies/${company.company_id}/${action}`, {
      method: 'POST',
      body: { email, password },
    });
  const change = useNotifyingMutation(requestChange, {
    done: t(`auth.login.${outcome}`),
    doneNote: t(`auth.login.${outcome}Desc`),
    failed: t('auth.login.companyActionFailed'),
    onDone: onClose,
    onShown: onChanged,
    // Only the password is emptied, so the e-mail need not be typed again. The submit button stays
    // unready until a new password is entered.
    onRefused: () => {
      form.resetField('password');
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
      <TextField isWhole label={t('auth.login.adminEmail')} type="email" {...form.register('email')} />
      <TextField
        isWhole
        label={t('auth.login.adminPassword')}
        type="password"
        {...form.register('password')}
      />
    </FormDialog>
  );
}
