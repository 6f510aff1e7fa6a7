/*
 * Manages roles and their assignment to users within one company. Each handler obtains the company
 * from `requireCompany` and passes it to the service with the ids or the body of the request; if
 * that call throws, the service is not reached. Operations that change something also pass
 * `request.user`, the acting user, as the last argument.
 */
import {
  assignRoleToUser,
  createRole,
  deleteRole,
  getRole,
  getUserRoles,
  getUsersWithRole,
  listRoles,
  removeRoleFromUser,
  updateRole,
} from '../../services/access/roleService.ts';
import { failureTexts, handler, requireCompany } from '../handler.ts';

/** When changing a role, a missing role or user in the request is invalid input, hence 400 instead of 404. */
const NOT_FOUND_STATUSES = { 'Role not found': 400, 'User not found': 400 };

/**
 * `getAllRoles` spreads the service result, so the service decides which keys stand beside
 * `message`. The reads and `createRole` do not use the 400 mapping above.
 */
export const RoleController = {
  getAllRoles: handler(failureTexts('get all roles', 'retrieving roles'), async request => ({
    message: 'Roles retrieved successfully',
    ...(await listRoles(request.query, requireCompany(request))),
  })),

  getRoleById: handler(failureTexts('get role by ID', 'retrieving role'), async request => ({
    message: 'Role retrieved successfully',
    data: await getRole(request.params.id, requireCompany(request)),
  })),

  createRole: handler(failureTexts('create role', 'creating role'), async request => ({
    status: 201,
    message: 'Role created successfully',
    data: await createRole(request.body, requireCompany(request), request.user),
  })),

  updateRole: handler(failureTexts('update role', 'updating role', NOT_FOUND_STATUSES), async request => ({
    message: 'Role updated successfully',
    data: await updateRole(request.params.id, request.body, requireCompany(request), request.user),
  })),

  deleteRole: handler(failureTexts('delete role', 'deleting role', NOT_FOUND_STATUSES), async request => {
    // Awaited although the result is unused: otherwise success would be reported before a failed
    // deletion is known.
    await deleteRole(request.params.id, requireCompany(request), request.user);
    return { message: 'Role deleted successfully' };
  }),

  getUsersWithRole: handler(
    failureTexts('get users with role', 'retrieving users with role'),
    async request => ({
      message: 'Users with role retrieved successfully',
      data: await getUsersWithRole(request.params.id, requireCompany(request)),
    }),
  ),

  assignRoleToUser: handler(
    failureTexts('assign role to user', 'assigning role to user', NOT_FOUND_STATUSES),
    async request => {
      // The names must match the placeholders of the route. Here the role is `roleId`, while the
      // handlers for a single role read it from `id`.
      const { userId, roleId } = request.params;
      // User first, then role: both ids have the same type, so the compiler would not notice a
      // swap.
      await assignRoleToUser(userId, roleId, requireCompany(request), request.user);
      return { message: 'Role assigned to user successfully' };
    },
  ),

  removeRoleFromUser: handler(
    failureTexts('remove role from user', 'removing role from user', NOT_FOUND_STATUSES),
    async request => {
      const { userId, roleId } = request.params;
      // `userId` is the user who loses the role; `request.user` is the one who removes it.
      await removeRoleFromUser(userId, roleId, requireCompany(request), request.user);
      return { message: 'Role removed from user successfully' };
    },
  ),

  getUserRoles: handler(failureTexts('get user roles', 'retrieving user roles'), async request => ({
    message: 'User roles retrieved successfully',
    data: await getUserRoles(request.params.userId, requireCompany(request)),
  })),
};
