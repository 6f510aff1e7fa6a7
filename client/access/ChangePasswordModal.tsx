/*
 * Lets a signed-in user replace the password in a dialog. Submitting runs the field rules first,
 * and only valid values reach the outbox mutation, which sends them as a secret change. The
 * server's answer carries a new token, which takes the old one's place in the session before the
 * dialog closes.
 */
import { useForm } from 'react-hook-form';
import { useOutboxMutation } from '../shell/outbox/useOutboxMutation.ts';
import { fieldsOf, rulesOf } from '../shell/records/validationRules.ts';
import { currentSession, renewToken } from '../shell/session/session.ts';
import { useTexts } from '../shell/texts/useTexts.ts';
import { FormDialog } from '../shell/ui/FormDialog.tsx';
import { fieldTexts } from '../shell/ui/fieldTexts.ts';
import { PasswordField } from './PasswordField.tsx';

/**
 * Its type is also that of the mutation's values, so form and request share one set of field
 * names.
 */
const EMPTY = { current_password: '', new_password: '', confirm_password: '' };

export function ChangePasswordModal({ onClose }: { onClose: () => void }) {
  const { t } = useTexts();
  const { required, atLeast } = rulesOf(t);
  const form = useForm({ defaultValues: EMPTY });
  const field = fieldsOf(form);
  // Read while rendering, before the answer arrives, because `renewToken` needs the replaced token
  // as well as its successor.
  const oldToken = currentSession()?.token ?? '';
  const change = useOutboxMutation<typeof EMPTY, { token: string }>({
    // The confirmation is left out of the body: it only serves the comparison in the form.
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
        {...fieldTexts(t, 'modals.changePassword.currentPassword')}
        autoComplete="current-password"
        {...field('current_password', required)}
      />
      <PasswordField
        {...fieldTexts(t, 'modals.changePassword.newPassword')}
        {...field('new_password', { ...required, ...atLeast(6, 'validation.passwordMinLength') })}
      />
      <PasswordField
        {...fieldTexts(t, 'modals.changePassword.confirmPassword')}
        {...field('confirm_password', {
          // A returned text is the error, and `true` passes. With the new password "abcdef", an
          // empty confirmation counts as missing, "abcdeg" as a mismatch. Submitting checks it
          // again, so a later edit of the new password is noticed too.
          validate: (text, { new_password }) =>
            text ? text === new_password || t('validation.passwordsDoNotMatch') : t('validation.required'),
        })}
      />
    </FormDialog>
  );
}
