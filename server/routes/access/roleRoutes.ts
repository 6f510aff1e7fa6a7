import { Router } from 'express';
import { RoleController } from '../../controllers/access/roleController.ts';
import { short } from '../../middleware/aside.ts';
import { authenticate } from '../../middleware/authenticate.ts';
import { can } from '../../middleware/can.ts';

const canRead = can('roles', 'read');
const canUpdate = can('roles', 'update');

export const roleRoutes = Router()
  .use(authenticate)
  .get('/', canRead, RoleController.getAllRoles)
  .get('/:id', canRead, short, RoleController.getRoleById)
  .post('/', can('roles', 'create'), RoleController.createRole)
  .put('/:id', canUpdate, RoleController.updateRole)
  .delete('/:id', can('roles', 'delete'), RoleController.deleteRole)
  .get('/:id/users', canRead, RoleController.getUsersWithRole)
  .get('/users/:userId/roles', canRead, RoleController.getUserRoles)
  .post('/:roleId/users/:userId', canUpdate, RoleController.assignRoleToUser)
  .delete('/:roleId/users/:userId', canUpdate, RoleController.removeRoleFromUser);
