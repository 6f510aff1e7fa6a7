/*
 * Derives the client's record types from the return types of the server's service functions, so a
 * changed service result surfaces as a type error in the client code that uses it. The imports are
 * type-only and vanish on compilation.
 */
import type { getPermissionCatalog } from '../../server/services/access/permissionService.ts';
import type { getRole } from '../../server/services/access/roleService.ts';
import type { getUser } from '../../server/services/access/userService.ts';
import type { findActivity } from '../../server/services/activityService.ts';
import type { ResponseData } from '../shell/records/apiTypes.ts';

export type User = ResponseData<typeof getUser>;
export type Role = ResponseData<typeof getRole>;
export type Activity = ResponseData<typeof findActivity>;

/** All permissions that a role can have, by group and resource. */
export type PermissionCatalog = ResponseData<typeof getPermissionCatalog>;
/**
 * Element type of the nested arrays: one resource of one group.
 */
export type PermissionResource = PermissionCatalog['groups'][number]['resources'][number];
