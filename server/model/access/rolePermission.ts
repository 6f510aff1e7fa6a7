import { integer } from '../../lib/model/columns.ts';
import { defineModel } from '../../lib/model/model.ts';

/** A permission of a role. */
export const RolePermission = defineModel('RolePermission', {
  table: 'role_permissions',
  key: 'role_permission_id',
  columns: {
    role_id: integer().references('Role', 'cascade'),
    permission_id: integer().references('Permission', 'cascade'),
  },
  unique: [['role_id', 'permission_id']],
});
