import { useForm } from 'react-hook-form';
import { useChange } from '../shell/records/changes.ts';
import { fieldsOf, rulesOf } from '../shell/records/rules.ts';
import { refreshProfile } from '../shell/session/profileRefresh.ts';
import type { SignedInUser } from '../shell/session/session.ts';
import { useTexts } from '../shell/texts/useTexts.ts';
import { asked } from '../shell/ui/asked.ts';
import { TextField } from '../shell/ui/Field.tsx';
import { FormDialog } from '../shell/ui/FormDialog.tsx';

export function ProfileEditModal({ profile, onClose }: { profile: SignedInUser; onClose: () => void }) {
  const { t } = useTexts();
  const { required, email, atLeast } = rulesOf(t);
  const form = useForm({
    defaultValues: { full_name: profile.full_name, email: profile.email ?? '' },
  });
  const field = fieldsOf(form);
  const saving = useChange({
    change: (body: object) => ({ method: 'PUT', path: '/auth/profile', body }),
    title: t('modals.profile.title'),
    done: t('modals.profile.updateSuccess'),
    doneNote: t('modals.profile.updateSuccessDesc'),
    failed: t('modals.profile.updateFailed'),
    onDone: () => {
      onClose();
      // The frame greets by the new name.
      refreshProfile();
    },
  });
  return (
    <FormDialog
      title={t('modals.profile.title')}
      submit={t(saving.isPending ? 'modals.profile.saving' : 'modals.profile.updateButton')}
      saving={saving}
      onSubmit={form.handleSubmit(values => saving.mutate(values))}
      onClose={onClose}
    >
      <TextField
        isWhole
        {...asked(t, 'modals.profile.fullName', '*')}
        autoComplete="name"
        maxLength={255}
        {...field('full_name', { ...required, ...atLeast(2, 'validation.fullNameMinLength') })}
      />
      <TextField
        isWhole
        type="email"
        {...asked(t, 'modals.profile.email', '*')}
        autoComplete="email"
        maxLength={255}
        {...field('email', { ...required, ...email })}
      />
    </FormDialog>
  );
}
