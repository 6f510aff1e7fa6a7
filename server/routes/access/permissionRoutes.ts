/*
 * Serves the permissions to signed-in users with the right to read roles; no separate right is
 * needed.
 */
import { Router } from 'express';
import { PermissionController } from '../../controllers/access/permissionController.ts';
import { authenticate } from '../../middleware/authenticate.ts';
import { can } from '../../middleware/can.ts';

export const permissionRoutes = Router()
  .use(authenticate)
  .get('/', can('roles', 'read'), PermissionController.getPermissions);
