import { getPermissionCatalog } from '../../services/access/permissionService.ts';
import { answer } from '../answer.ts';

export const PermissionController = {
  getPermissions: answer(
    async () => ({ message: 'Permissions retrieved successfully', data: await getPermissionCatalog() }),
    { log: 'Permission controller error:', message: 'Failed to retrieve permissions' },
  ),
};
