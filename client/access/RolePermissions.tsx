/*
 * Lists what a role may do, with one row per resource and a badge for each permission held. The
 * permission catalog supplies the resources and labels, and the role supplies the names that
 * select from them.
 */
import { useTexts } from '../shell/texts/useTexts.ts';
import { Badge, LoadingOrFailure } from '../shell/ui/Signs.tsx';
import type { Role } from './accessTypes.ts';
import { filterPermissionGroups, usePermissionCatalog } from './permissionCatalog.ts';
import './access.css';

/** The permissions of a role, by resource. */
export function RolePermissions({ role }: { role: Role }) {
  const { t, wordFor } = useTexts();
  const catalog = usePermissionCatalog();
  // Answered before the catalog is looked at, because this text needs none of it. The hooks stay
  // above the early returns, since React requires the same hook calls on each render.
  if (role.is_full_access) return t('modals.role.view.fullAccessPermissions');
  if (!catalog.data) return <LoadingOrFailure of={catalog} />;
  const isAllowed = ({ name }: { name: string }) => role.permissions.some(held => held.name === name);
  // Flattens the groups and drops resources without a held permission, so no row is left without
  // badges.
  const resources = filterPermissionGroups(catalog.data.groups)
    .flatMap(group => group.resources)
    .filter(({ permissions }) => permissions.some(isAllowed));
  // Also reached if the role holds permissions but none of them is in the filtered catalog.
  if (resources.length === 0) return t('modals.role.view.noPermissionsFound');
  return (
    <ul>
      {resources.map(({ resource, label, permissions }) => (
        <li key={resource} className="granted row">
          {wordFor(label)}
          {permissions.filter(isAllowed).map(permission => (
            <Badge key={permission.name}>{wordFor(permission.label)}</Badge>
          ))}
        </li>
      ))}
    </ul>
  );
}
