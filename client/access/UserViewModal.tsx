/*
 * Shows one user, found by the id, as read-only pairs of label and value in a dialog.
 */
import { RecordDialog } from '../shell/records/RecordDialog.tsx';
import { useTimes } from '../shell/records/useTimes.ts';
import { useTexts } from '../shell/texts/useTexts.ts';
import type { User } from './records.ts';

export function UserViewModal({ id, onClose }: { id: number; onClose: () => void }) {
  const { t } = useTexts();
  // Gives further pairs for the user, spread at the end of the details. A user without a role gets
  // a fallback text, while a missing location is passed on as undefined.
  const timesOf = useTimes();
  return (
    <RecordDialog<User>
      path="/users"
      id={id}
      title={t('users.viewUser')}
      notFound={t('errorMessages.userNotFound')}
      detailsOf={user => [
        [t('modals.user.fullName'), user.full_name],
        [t('modals.user.email'), user.email],
        [t('modals.user.username'), user.username],
        [t('modals.user.userId'), `#${user.user_id}`],
        [t('modals.user.role'), user.role ?? t('fallback.noRole')],
        [t('modals.user.location'), user.assigned_location?.name],
        ...timesOf(user),
      ]}
      onClose={onClose}
    />
  );
}
