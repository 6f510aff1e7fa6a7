/*
 * The screen that lists the roles and opens their details and their form. RecordsScreen does the
 * general work, and this code supplies the list, texts, columns, details and editor for it. The
 * session's user and rights decide which roles may be changed. The small components at the end
 * turn a role's access into badges, one for the table and one for the details.
 */
import { ShieldCheck } from 'lucide-react';
import { useList } from '../shell/records/lists.ts';
import { RecordsScreen, recordTexts } from '../shell/records/RecordsScreen.tsx';
import { hasFullAccess, roleNamesOf } from '../shell/session/permissions.ts';
import { useRights } from '../shell/session/rights.ts';
import { useSession } from '../shell/session/session.ts';
import { useTexts } from '../shell/texts/useTexts.ts';
import { Badge } from '../shell/ui/Signs.tsx';
import type { Role } from './accessTypes.ts';
import { RoleModal } from './RoleModal.tsx';
import { RolePermissions } from './RolePermissions.tsx';

export default function RolesScreen() {
  const { t, wordFor } = useTexts();
  // Without a session an empty object stands in, so the checks below still receive an object.
  const me = useSession()?.user ?? {};
  // Used by mayChange: a user with full access may change each role, others neither a role with
  // full access nor one they hold themselves. The names are compared exactly, including case.
  const isOwn = ({ name }: Role) => roleNamesOf(me).includes(name);
  // The || also replaces an empty description, not only a missing one.
  const describe = ({ description }: Role) => wordFor(description || t('fallback.noDescription'));
  return (
    <RecordsScreen<Role>
      list={useList('/roles', { parameters: { sortBy: 'role_id' } })}
      idOf={role => role.role_id}
      icon={ShieldCheck}
      rights={useRights('roles')}
      mayChange={role => hasFullAccess(me) || !(role.is_full_access || isOwn(role))}
      texts={{
        ...recordTexts(t, 'roles'),
        note: t('roles.subtitle'),
        name: t('roles.roleName'),
        add: t('roles.addRole'),
        empty: t('roles.noRoles'),
        emptySearch: t('roles.noRolesSearch'),
        view: t('modals.role.roleDetails'),
        notFound: t('errorMessages.roleNotFound'),
      }}
      columns={[
        { title: t('roles.description'), cell: describe },
        { title: t('roles.permissions'), place: 'figure', cell: role => <PermissionCount role={role} /> },
      ]}
      detailsOf={role => [
        [t('modals.role.roleName'), role.name],
        [t('modals.role.roleId'), `#${role.role_id}`],
        [t('modals.role.description'), describe(role)],
        [t('modals.role.summary'), <AccessSummary key="access" role={role} />],
        [t('modals.role.view.permissionsLabel'), <RolePermissions key="permissions" role={role} />],
      ]}
      editor={(role, close) => <RoleModal id={role?.role_id} onClose={close} />}
    />
  );
}

/** The number of permissions, and whether they are full access or a selection. */
function AccessSummary({ role }: { role: Role }) {
  const { t } = useTexts();
  // Becomes part of three text keys below. For 'fullAccess' these are modals.role.fullAccess and,
  // under modals.role.view, fullAccessNote and fullAccessDescription, so a new value needs all
  // three texts.
  const access = role.is_full_access ? 'fullAccess' : 'customAccess';
  return (
    <>
      <Badge>{t('roles.permissionsCount', { count: role.permissions_count })}</Badge>{' '}
      <Badge tone="brand">{t(`modals.role.${access}`)}</Badge>
      <p className="note">
        {t(`modals.role.view.${access}Note`)} {t(`modals.role.view.${access}Description`)}
      </p>
    </>
  );
}

/**
 * The short form for the table, where one badge has to tell the whole state.
 */
function PermissionCount({ role }: { role: Role }) {
  const { t } = useTexts();
  // Comes before the count, so a role with full access and a count of 0 is not marked with the
  // warning below.
  if (role.is_full_access) return <Badge tone="brand">{t('roles.fullAccess')}</Badge>;
  if (role.permissions_count === 0) return <Badge tone="warn">{t('roles.noPermissions')}</Badge>;
  return <Badge>{t('roles.permissionsCount', { count: role.permissions_count })}</Badge>;
}
