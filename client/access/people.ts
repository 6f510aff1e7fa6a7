import type { getPermissionCatalog } from '../../server/services/access/permissionService.ts';
import type { getRole } from '../../server/services/access/roleService.ts';
import type { getUser } from '../../server/services/access/userService.ts';
import type { findActivity } from '../../server/services/activityService.ts';
import type { Answer } from '../shell/records/served.ts';

/** A colleague. */
export type User = Answer<typeof getUser>;
/** A set of permissions with a name. */
export type Role = Answer<typeof getRole>;
export type Activity = Answer<typeof findActivity>;

/** Everything that a role can allow. */
export type PermissionCatalog = Answer<typeof getPermissionCatalog>;
export type PermissionResource = PermissionCatalog['groups'][number]['resources'][number];
