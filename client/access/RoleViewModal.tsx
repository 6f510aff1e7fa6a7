/*
 * Shows one role, found by its id, in a read-only dialog. RecordDialog hands the role to
 * detailsOf, which turns it into pairs of label and content. The last pair is a component of its
 * own, because it needs the permission catalog as well and shows its own loading and failure
 * states inside the open dialog.
 */
import { RecordDialog } from '../shell/records/RecordDialog.tsx';
import { useTexts } from '../shell/texts/useTexts.ts';
import { Badge, Failure, SkeletonLines } from '../shell/ui/Signs.tsx';
import { findGroups, usePermissionCatalog } from './permissionCatalog.ts';
import type { Role } from './records.ts';
import './access.css';

/**
 * The caller decides whether the dialog is open. An empty description is replaced by the fallback
 * text, just like a null one.
 */
export function RoleViewModal({ id, onClose }: { id: number; onClose: () => void }) {
  const { t } = useTexts();
  return (
    <RecordDialog<Role>
      path="/roles"
      id={id}
      title={t('modals.role.roleDetails')}
      notFound={t('errorMessages.roleNotFound')}
      detailsOf={role => [
        [t('modals.role.roleName'), role.name],
        [t('modals.role.roleId'), `#${role.role_id}`],
        [t('modals.role.description'), role.description || t('fallback.noDescription')],
        [
          t('modals.role.summary'),
          <Badge key="access" tone="brand">
            {t(role.is_full_access ? 'modals.role.fullAccess' : 'modals.role.customAccess')}
          </Badge>,
        ],
        [t('modals.role.view.permissionsLabel'), <AllowedActions key="permissions" role={role} />],
      ]}
      onClose={onClose}
    />
  );
}

/** What the role allows, by resource. */
function AllowedActions({ role }: { role: Role }) {
  const { t, wordFor } = useTexts();
  const catalog = usePermissionCatalog();
  // A role with full access is described by one sentence, whatever the state of the catalog.
  if (role.is_full_access) return t('modals.role.view.fullAccessPermissions');
  // Tested before the data, so a failure is shown even if the query still has data.
  if (catalog.error) return <Failure of={catalog} />;
  if (!catalog.data) return <SkeletonLines />;
  const isAllowed = ({ name }: { name: string }) => role.permissions.some(held => held.name === name);
  // Keeps a resource if the role holds at least one of its permissions; the list below then
  // filters the permissions themselves. With two permissions of which one is held, the resource
  // gets one badge.
  const resources = findGroups(catalog.data.groups)
    .flatMap(group => group.resources)
    .filter(({ permissions }) => permissions.some(isAllowed));
  if (resources.length === 0) return t('modals.role.view.noPermissionsFound');
  return (
    <ul className="allowed-actions">
      {resources.map(({ resource, label, permissions }) => (
        <li key={resource}>
          {wordFor(label)}
          {permissions.filter(isAllowed).map(permission => (
            <Badge key={permission.name}>{wordFor(permission.label)}</Badge>
          ))}
        </li>
      ))}
    </ul>
  );
}
