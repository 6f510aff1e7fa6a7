/*
 * Stores the permission catalog with the default grants of each role, and answers what a list of
 * role names allows. The lookups combine the grants of all given roles; a full-access role is
 * recognised by its name alone, whatever grants are stored for it.
 */
import { Permission } from '../model/permission.ts';
import { Role } from '../model/role.ts';
import { RolePermission } from '../model/rolePermission.ts';
import {
  FULL_ACCESS_ROLE_NAMES,
  flattenPermissionDefinitions,
  getRoleDefaultPermissionNames,
  normalizeName,
  splitPermissionName,
} from '../utils/permissionCatalog.ts';

export type PermissionMap = Record<string, string[]>;

/**
 * Can run repeatedly: it adds what is missing and removes nothing, so a default grant that was
 * deleted from a role returns with the next run.
 */
export async function bootstrapPermissions() {
  const present = new Set((await Permission.findAll()).map(p => p.name));
  await Permission.createMany(
    flattenPermissionDefinitions()
      .filter(d => !present.has(d.name))
      .map(({ name, description }) => ({ name, description })),
  );
  // Read again, because the grants need the keys of the rows just created.
  const rows = await Permission.findAll();
  for (const role of await Role.findAll()) {
    const names = new Set(getRoleDefaultPermissionNames(role.name));
    await RolePermission.createMany(
      rows
        .filter(r => names.has(r.name))
        .map(r => ({ role_id: role.role_id, permission_id: r.permission_id })),
      { skipExisting: true },
    );
  }
}

export async function getPermissionsForRoles(roleNames: readonly string[]): Promise<PermissionMap> {
  const names = roleNames.map(normalizeName);
  const isFull = names.some(name => FULL_ACCESS_ROLE_NAMES.includes(name));
  const rows = isFull
    ? await Permission.findAll()
    : (await Role.findAll({ where: { name: names }, include: { permissions: true } })).flatMap(
        role => role.permissions,
      );
  const map: PermissionMap = {};
  for (const { name } of rows) {
    const { resource, action } = splitPermissionName(name);
    // Two roles that grant the same action yield it once.
    map[resource] = [...new Set([...(map[resource] ?? []), action])];
  }
  return map;
}

export async function hasPermission(roleNames: readonly string[], resource: string, action: string) {
  // Also true for a resource or action without a stored permission, which the map would lack.
  if (roleNames.map(normalizeName).some(name => FULL_ACCESS_ROLE_NAMES.includes(name))) return true;
  return (await getPermissionsForRoles(roleNames))[resource]?.includes(action) ?? false;
}
