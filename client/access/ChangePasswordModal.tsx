import { useForm } from 'react-hook-form';
import { useChange } from '../shell/records/changes.ts';
import { fieldsOf, rulesOf } from '../shell/records/rules.ts';
import { currentSession, renewToken } from '../shell/session/session.ts';
import { useTexts } from '../shell/texts/useTexts.ts';
import { asked } from '../shell/ui/asked.ts';
import { FormDialog } from '../shell/ui/FormDialog.tsx';
import { PasswordField } from './PasswordField.tsx';

const EMPTY = { current_password: '', new_password: '', confirm_password: '' };

export function ChangePasswordModal({ onClose }: { onClose: () => void }) {
  const { t } = useTexts();
  const { required, atLeast } = rulesOf(t);
  const form = useForm({ defaultValues: EMPTY });
  const field = fieldsOf(form);
  const oldToken = currentSession()?.token ?? '';
  const change = useChange<typeof EMPTY, { token: string }>({
    change: ({ current_password, new_password }) => ({
      method: 'PUT',
      path: '/auth/change-password',
      body: { current_password, new_password },
      isSecret: true,
    }),
    title: t('modals.changePassword.title'),
    done: t('modals.changePassword.updateSuccess'),
    doneNote: t('modals.changePassword.updateSuccessDesc'),
    onDone: ({ token }) => {
      renewToken(oldToken, token);
      onClose();
    },
  });
  return (
    <FormDialog
      title={t('modals.changePassword.title')}
      submit={t(change.isPending ? 'modals.changePassword.updating' : 'modals.changePassword.updateButton')}
      saving={change}
      onSubmit={form.handleSubmit(values => change.mutate(values))}
      onClose={onClose}
    >
      <PasswordField
        {...asked(t, 'modals.changePassword.currentPassword')}
        autoComplete="current-password"
        {...field('current_password', required)}
      />
      <PasswordField
        {...asked(t, 'modals.changePassword.newPassword')}
        {...field('new_password', { ...required, ...atLeast(6, 'validation.passwordMinLength') })}
      />
      <PasswordField
        {...asked(t, 'modals.changePassword.confirmPassword')}
        {...field('confirm_password', {
          validate: (text, { new_password }) =>
            text ? text === new_password || t('validation.passwordsDoNotMatch') : t('validation.required'),
        })}
      />
    </FormDialog>
  );
}
