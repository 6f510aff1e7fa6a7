/*
 * Manages roles and their assignment to users, all behind sign-in. Giving a role to a user or
 * taking it away counts as updating roles, so it needs no right to users.
 */
import { Router } from 'express';
import { RoleController } from '../../controllers/access/roleController.ts';
import { authenticate } from '../../middleware/authenticate.ts';
import { can } from '../../middleware/can.ts';
import { shortRead } from '../../middleware/readPriority.ts';

const canRead = can('roles', 'read');
const canUpdate = can('roles', 'update');

/**
 * `/users/5/roles` has three segments, so neither `/:id` nor `/:id/users` can catch it.
 */
export const roleRoutes = Router()
  .use(authenticate)
  .get('/', canRead, RoleController.getAllRoles)
  .get('/:id', canRead, shortRead, RoleController.getRoleById)
  .post('/', can('roles', 'create'), RoleController.createRole)
  .put('/:id', canUpdate, RoleController.updateRole)
  .delete('/:id', can('roles', 'delete'), RoleController.deleteRole)
  .get('/:id/users', canRead, RoleController.getUsersWithRole)
  .get('/users/:userId/roles', canRead, RoleController.getUserRoles)
  .post('/:roleId/users/:userId', canUpdate, RoleController.assignRoleToUser)
  .delete('/:roleId/users/:userId', canUpdate, RoleController.removeRoleFromUser);
