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
import { answer, answerOnce, requireCompany } from '../answer.ts';

/** Where a role or user is changed, one that is missing is bad input. */
const WHEN_MISSING = { 'Role not found': 400, 'User not found': 400 };

export const RoleController = {
  getAllRoles: answer(
    async request => ({
      message: 'Roles retrieved successfully',
      ...(await listRoles(request.query, requireCompany(request))),
    }),
    { log: 'Get all roles error:', message: 'Internal server error while retrieving roles' },
  ),

  getRoleById: answer(
    async request => ({
      message: 'Role retrieved successfully',
      data: await getRole(request.params.id, requireCompany(request)),
    }),
    { log: 'Get role by ID error:', message: 'Internal server error while retrieving role' },
  ),

  createRole: answerOnce(
    async request => ({
      status: 201,
      message: 'Role created successfully',
      data: await createRole(request.body, requireCompany(request), request.user),
    }),
    { log: 'Create role error:', message: 'Internal server error while creating role' },
  ),

  updateRole: answer(
    async request => ({
      message: 'Role updated successfully',
      data: await updateRole(request.params.id, request.body, requireCompany(request), request.user),
    }),
    {
      log: 'Update role error:',
      message: 'Internal server error while updating role',
      statuses: WHEN_MISSING,
    },
  ),

  deleteRole: answer(
    async request => {
      await deleteRole(request.params.id, requireCompany(request), request.user);
      return { message: 'Role deleted successfully' };
    },
    {
      log: 'Delete role error:',
      message: 'Internal server error while deleting role',
      statuses: WHEN_MISSING,
    },
  ),

  getUsersWithRole: answer(
    async request => ({
      message: 'Users with role retrieved successfully',
      data: await getUsersWithRole(request.params.id, requireCompany(request)),
    }),
    { log: 'Get users with role error:', message: 'Internal server error while retrieving users with role' },
  ),

  assignRoleToUser: answer(
    async request => {
      const { userId, roleId } = request.params;
      await assignRoleToUser(userId, roleId, requireCompany(request), request.user);
      return { message: 'Role assigned to user successfully' };
    },
    {
      log: 'Assign role to user error:',
      message: 'Internal server error while assigning role to user',
      statuses: WHEN_MISSING,
    },
  ),

  removeRoleFromUser: answer(
    async request => {
      const { userId, roleId } = request.params;
      await removeRoleFromUser(userId, roleId, requireCompany(request), request.user);
      return { message: 'Role removed from user successfully' };
    },
    {
      log: 'Remove role from user error:',
      message: 'Internal server error while removing role from user',
      statuses: WHEN_MISSING,
    },
  ),

  getUserRoles: answer(
    async request => ({
      message: 'User roles retrieved successfully',
      data: await getUserRoles(request.params.userId, requireCompany(request)),
    }),
    { log: 'Get user roles error:', message: 'Internal server error while retrieving user roles' },
  ),
};
