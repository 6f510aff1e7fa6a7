/*
 * Edits the name and e-mail address of the signed-in user. useRecordForm supplies the field
 * bindings, the validation rules and the dialog props, so this component only configures the
 * record and lays out two fields.
 */
import { useRecordForm } from '../shell/records/useRecordForm.ts';
import { refreshProfile } from '../shell/session/profileRefresh.ts';
import { useTexts } from '../shell/texts/useTexts.ts';
import { TextField } from '../shell/ui/Field.tsx';
import { FormDialog } from '../shell/ui/FormDialog.tsx';
import { fieldTexts } from '../shell/ui/fieldTexts.ts';

export function ProfileEditModal({ onClose }: { onClose: () => void }) {
  const { t } = useTexts();
  // The id is a fixed word, because path and id together name /auth/profile, the address that
  // ProfileScreen reads too. The keys of empty have to match the names passed to field. Both
  // fields are required, and the name needs at least 2 characters.
  const { field, dialog, required, email, atLeast } = useRecordForm({
    kind: {
      title: t('modals.profile.title'),
      submit: t('modals.profile.updateButton'),
      saving: t('modals.profile.saving'),
      done: t('modals.profile.updateSuccess'),
      doneNote: t('modals.profile.updateSuccessDesc'),
      failed: t('modals.profile.updateFailed'),
    },
    path: '/auth',
    id: 'profile',
    empty: { full_name: '', email: '' },
    // The page header greets the user by name.
    onSaved: refreshProfile,
    onClose,
  });
  return (
    <FormDialog {...dialog}>
      <TextField
        isWhole
        {...fieldTexts(t, 'modals.profile.fullName', '*')}
        autoComplete="name"
        maxLength={255}
        {...field('full_name', { ...required, ...atLeast(2, 'validation.fullNameMinLength') })}
      />
      <TextField
        isWhole
        type="email"
        {...fieldTexts(t, 'modals.profile.email', '*')}
        autoComplete="email"
        maxLength={255}
        {...field('email', { ...required, ...email })}
      />
    </FormDialog>
  );
}
