/*
 * Answers with the permission catalog of the service; nothing from the request is read, so no
 * input affects the call.
 */
import { getPermissionCatalog } from '../../services/access/permissionService.ts';
import { handler } from '../handler.ts';

export const PermissionController = {
  getPermissions: handler(
    { log: 'Permission controller error:', message: 'Failed to retrieve permissions' },
    async () => ({ message: 'Permissions retrieved successfully', data: await getPermissionCatalog() }),
  ),
};
