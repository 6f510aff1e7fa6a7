/*
 * Shows the signed-in user's profile and opens the dialogs that change it or the password.
 * ProfileScreen loads the record and decides what is offered, while ProfileDetails only formats
 * it. Until data has arrived, neither details nor buttons are shown.
 */
import { KeyRound, Pencil } from 'lucide-react';
import { useState } from 'react';
import { useApiQuery } from '../shell/records/useApiQuery.ts';
import { useDate } from '../shell/session/companySettings.ts';
import { roleNamesOf } from '../shell/session/permissions.ts';
import { useRights } from '../shell/session/rights.ts';
import type { SignedInUser } from '../shell/session/session.ts';
import { useTexts } from '../shell/texts/useTexts.ts';
import { Button } from '../shell/ui/Button.tsx';
import { DetailsList } from '../shell/ui/DetailsList.tsx';
import { Badge, LoadingOrFailure } from '../shell/ui/Signs.tsx';
import { ChangePasswordModal } from './ChangePasswordModal.tsx';
import { ProfileEditModal } from './ProfileEditModal.tsx';
import './access.css';

export default function ProfileScreen() {
  const { t } = useTexts();
  // One value for both dialogs, so that at most one is open; undefined means none.
  const [open, setOpen] = useState<'profile' | 'password'>();
  const close = () => setOpen(undefined);
  // Governs only the button for editing the profile. Changing the password is offered without this
  // right.
  const mayEdit = useRights('profile', { withCashiers: true }).update;
  const profile = useApiQuery<SignedInUser>('/auth/profile');
  // Without data, the whole query goes to LoadingOrFailure, which needs its state to tell waiting
  // from failure.
  const { data } = profile;
  return (
    <section className="card profile stack">
      <div>
        <h1 className="title">{t('profile.title')}</h1>
        <p className="note">{t('profile.subtitle')}</p>
      </div>
      {data ? (
        <>
          <ProfileDetails profile={data} />
          <div className="row">
            {mayEdit && (
              <Button icon={Pencil} onClick={() => setOpen('profile')}>
                {t('profile.editProfile')}
              </Button>
            )}
            <Button icon={KeyRound} onClick={() => setOpen('password')}>
              {t('profile.changePassword')}
            </Button>
          </div>
        </>
      ) : (
        <LoadingOrFailure of={profile} />
      )}
      {open === 'profile' && <ProfileEditModal onClose={close} />}
      {open === 'password' && <ChangePasswordModal onClose={close} />}
    </section>
  );
}

/**
 * Expects a loaded profile, which is why the parent renders it only when data exists.
 */
function ProfileDetails({ profile }: { profile: SignedInUser }) {
  const { t } = useTexts();
  const write = useDate();
  // The names serve as keys, so they have to be distinct. An empty array would still count as a
  // value, therefore the list below gets undefined when there are no roles.
  const roles = roleNamesOf(profile).map(name => <Badge key={name}>{name}</Badge>);
  return (
    <DetailsList
      details={[
        [t('modals.profile.fullName'), profile.full_name],
        [t('profile.username'), profile.username],
        [t('profile.emailAddress'), profile.email],
        [t('profile.roles'), roles.length > 0 ? roles : undefined],
        [t('profile.memberSince'), write(profile.created_at)],
        [t('profile.lastUpdated'), write(profile.updated_at)],
      ]}
    />
  );
}
