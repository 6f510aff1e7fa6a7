import { integer } from '../../lib/model/columns.ts';
import { defineModel } from '../../lib/model/model.ts';
import { belongsTo } from '../../lib/model/relations.ts';

/** What a role allows. */
export const RolePermission = defineModel('RolePermission', {
  table: 'role_permissions',
  key: 'role_permission_id',
  columns: {
    role_id: integer().references('roles', 'cascade'),
    permission_id: integer().references('permissions', 'cascade'),
  },
  unique: [['role_id', 'permission_id']],
  relations: {
    role: belongsTo('Role', 'role_id'),
    permission: belongsTo('Permission', 'permission_id'),
  },
});
