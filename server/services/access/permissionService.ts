import {
  FULL_ACCESS_ROLE_NAMES,
  SALE_READ_RESOURCES,
  withImpliedReadRights,
} from '../../../shared/rights.ts';
import { db } from '../../lib/database.ts';
import { formatTimestamp } from '../../lib/model/values.ts';
import { Permission } from '../../model/access/permission.ts';
import { RolePermission } from '../../model/access/rolePermission.ts';
import {
  flattenPermissionDefinitions,
  getRoleDefaultPermissionNames,
  normalizeName,
  PERMISSION_GROUPS,
  splitPermissionName,
} from '../../utils/permissionCatalog.ts';
import type { RequestUser } from './requestUser.ts';

/** Allowed actions by resource. */
type PermissionMap = Record<string, string[]>;

/** Cashiers can only create stock adjustments, no other movements. */
const CASHIER_FORCED_REMOVED_PERMISSIONS = ['create', 'update', 'delete'].map(
  action => `stockMovement.${action}`,
);

export const isFullAccessRole = (name: unknown) => FULL_ACCESS_ROLE_NAMES.includes(normalizeName(name));

export const hasFullAccess = ({ roles }: { roles: readonly string[] }) => roles.some(isFullAccessRole);

/** Roles are looked up by name within the company, because names repeat across companies. */
type RoleHolder = Readonly<Pick<RequestUser, 'roles' | 'company_id'>>;

/** Updates the stored permissions, and those of the default roles, to match the catalog. */
export async function bootstrapPermissions(): Promise<void> {
  await storeCatalog();
  await RolePermission.destroy({
    'permission.name': CASHIER_FORCED_REMOVED_PERMISSIONS,
    'role.name': 'cashier',
  });
  await storeDefaultPermissions();
}

/** Adds missing default permissions to the default roles of one company, or of all. */
export async function storeDefaultPermissions(company_id?: number) {
  await db.run(
    `INSERT INTO role_permissions (role_id, permission_id, created_at, updated_at)
     SELECT roles.role_id, permissions.permission_id, :now, :now FROM roles INNER JOIN permissions
       ON (roles.name = 'cashier' AND permissions.name IN (:forCashiers))
       OR (roles.name IN (:fullAccess) AND roles.company_id IS NULL)
     WHERE ${company_id ? 'roles.company_id = :company_id AND' : ''}
       NOT EXISTS (SELECT 1 FROM role_permissions AS held
         WHERE held.role_id = roles.role_id AND held.permission_id = permissions.permission_id)`,
    {
      company_id,
      now: formatTimestamp(db.dialect),
      forCashiers: getRoleDefaultPermissionNames('cashier'),
      fullAccess: FULL_ACCESS_ROLE_NAMES,
    },
  );
}

async function storeCatalog() {
  const stored = new Map((await Permission.findAll()).map(row => [row.name, row]));
  const definitions = flattenPermissionDefinitions();
  await Permission.createMany(definitions.filter(({ name }) => !stored.has(name)));
  for (const { name, description } of definitions) await stored.get(name)?.save({ description });
}

export const getPermissionRows = () => Permission.findAll({ order: { name: 'asc' } });

/** All permissions of the roles combined. */
export async function getPermissionsForRoles(holder: RoleHolder): Promise<PermissionMap> {
  return buildPermissionMap(hasFullAccess(holder) ? await getPermissionRows() : await permissionsOf(holder));
}

type PermissionRow = { name: string } | { name: null; empty_role: string };

/** Users with more roles are rare. Reading their permissions takes longer, so it is queued as a long read. */
const MAX_ROLES_READ_DIRECTLY = 20;

/** Distinct permissions of the roles. A role without stored permissions has the defaults for its name. */
async function permissionsOf({ roles, company_id }: RoleHolder): Promise<{ name: string }[]> {
  const read = () =>
    db.select<PermissionRow>(
      `SELECT DISTINCT permissions.name, CASE WHEN permissions.name IS NULL THEN roles.name END AS empty_role
       FROM roles LEFT JOIN role_permissions ON role_permissions.role_id = roles.role_id
       LEFT JOIN permissions ON permissions.permission_id = role_permissions.permission_id
       WHERE roles.company_id = :company_id AND roles.name IN (:names)`,
      { company_id, names: roles.map(normalizeName) },
    );
  const rows = await (roles.length > MAX_ROLES_READ_DIRECTLY
    ? db.queueReads(read, { purpose: 'till' })
    : read());
  return rows.flatMap(row =>
    row.name === null ? getRoleDefaultPermissionNames(row.empty_role).map(name => ({ name })) : row,
  );
}

function buildPermissionMap(permissions: readonly { name: string }[]): PermissionMap {
  const named = permissions
    .map(({ name }) => splitPermissionName(name))
    .filter(part => part.resource && part.action);
  const byResource = Map.groupBy(named, part => part.resource);
  return Object.fromEntries(
    [...byResource].map(([resource, parts]) => [resource, [...new Set(parts.map(part => part.action))]]),
  );
}

/**
 * Loads the permissions once and returns a function that checks single ones. The right to sell includes reading what a
 * sale needs.
 */
export async function loadPermissionCheck(holder: RoleHolder) {
  if (hasFullAccess(holder)) return () => true;
  const permissions = await getPermissionsForRoles(holder);
  const isGranted = (resource: string, action: string) => permissions[resource]?.includes(action) ?? false;
  return withImpliedReadRights(isGranted, SALE_READ_RESOURCES);
}

export async function hasPermission(holder: RoleHolder, resource: string, action: string) {
  return (await loadPermissionCheck(holder))(resource, action);
}

/** The catalog for the role editor, with the database id of each permission. */
export async function getPermissionCatalog() {
  const keys = new Map((await getPermissionRows()).map(row => [row.name, row.permission_id]));
  const permissions = flattenPermissionDefinitions().map(definition => ({
    permission_id: keys.get(definition.name) ?? null,
    name: definition.name,
    resource: definition.resource,
    action: definition.action,
    group_key: definition.groupKey,
    group_label: definition.groupLabel,
    resource_label: definition.resourceLabel,
    label: definition.actionLabel,
    description: definition.description,
    routes: definition.routes,
  }));
  const groups = PERMISSION_GROUPS.map(({ resources, ...group }) => ({
    ...group,
    resources: resources.map(({ actions: _actions, ...entry }) => ({
      ...entry,
      permissions: permissions.filter(({ resource }) => resource === entry.resource),
    })),
  }));
  return { groups, permissions, fullAccessRoles: FULL_ACCESS_ROLE_NAMES };
}
