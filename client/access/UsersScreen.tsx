/*
 * The screen that lists the users, with their details and the form to add or change them.
 * RecordsScreen does the general work from the props given here. The session's user and rights
 * decide which accounts may be changed and whether the invitation to the network appears below the
 * list.
 */
import { UserRound } from 'lucide-react';
import { FULL_ACCESS_ROLE_NAMES } from '../../shared/rights.ts';
import { useList } from '../shell/records/lists.ts';
import { RecordsScreen, recordTexts } from '../shell/records/RecordsScreen.tsx';
import { useDate } from '../shell/session/companySettings.ts';
import { hasFullAccess, roleNamesOf } from '../shell/session/permissions.ts';
import { useRights } from '../shell/session/rights.ts';
import { useSession } from '../shell/session/session.ts';
import { useTexts } from '../shell/texts/useTexts.ts';
import type { User } from './accessTypes.ts';
import { NetworkInvitation } from './NetworkInvitation.tsx';
import { UserModal } from './UserModal.tsx';
import './access.css';

/** Roles that may invite another device to the work network. */
const INVITING_ROLES = ['owner', ...FULL_ACCESS_ROLE_NAMES];

/**
 * Takes the first letter of each word and keeps two: "Ana Maria Ruiz" gives "AMR", then "AM".
 * Double blanks do no harm, as an empty word adds nothing. A missing or empty name gives "U".
 */
const initialsOf = ({ full_name }: User) =>
  full_name
    ?.split(' ')
    .map(word => word.charAt(0))
    .join('')
    .slice(0, 2)
    .toUpperCase() || 'U';

export default function UsersScreen() {
  const { t } = useTexts();
  const writeDate = useDate();
  // The empty object keeps the role checks working without a session. Accounts with full access
  // can be changed only by a user who has it too.
  const me = useSession()?.user ?? {};
  const rights = useRights('users');
  // Needs both the right to create users and one of the inviting roles; a single matching role
  // name is enough.
  const mayInvite = rights.create && roleNamesOf(me).some(name => INVITING_ROLES.includes(name));
  return (
    <>
      <RecordsScreen<User>
        list={useList('/users')}
        idOf={user => user.user_id}
        icon={UserRound}
        rights={rights}
        mayChange={user => hasFullAccess(me) || !hasFullAccess(user)}
        texts={{
          ...recordTexts(t, 'users'),
          name: t('users.userName'),
          add: t('users.addUser'),
          empty: t('users.noUsers'),
          emptySearch: t('users.noUsersSearch'),
          view: t('users.viewUser'),
          notFound: t('errorMessages.userNotFound'),
        }}
        columns={[
          {
            title: t('users.role'),
            place: 'figure',
            // Only a null or undefined role gets the fallback; an empty text would be shown as it
            // is.
            cell: ({ role }) => <span className="user-role">{role ?? t('fallback.noRole')}</span>,
          },
        ]}
        noteOf={({ email }) => email}
        pictureOf={user => <span className="picture">{initialsOf(user)}</span>}
        detailsOf={user => [
          [t('modals.user.fullName'), user.full_name],
          [t('modals.user.email'), user.email],
          [t('modals.user.username'), user.username],
          [t('modals.user.userId'), `#${user.user_id}`],
          [t('modals.user.role'), user.role ?? t('fallback.noRole')],
          [t('modals.user.location'), user.assigned_location?.name],
          [t('fallback.accountCreated'), writeDate(user.created_at)],
          [t('fallback.lastUpdated'), writeDate(user.updated_at)],
        ]}
        editor={(user, close) => <UserModal id={user?.user_id} onClose={close} />}
      />
      {mayInvite && <NetworkInvitation />}
    </>
  );
}
