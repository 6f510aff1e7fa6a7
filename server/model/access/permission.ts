import { sized } from '../../lib/model/columns.ts';
import { defineModel } from '../../lib/model/model.ts';
import { hasMany, manyToMany } from '../../lib/model/relations.ts';

/** One thing that a role can be allowed to do, named by its resource and action: "products.read". */
export const Permission = defineModel('Permission', {
  table: 'permissions',
  key: 'permission_id',
  columns: {
    name: sized(1, 120).notEmpty(),
    description: sized(0, 255).nullable(),
  },
  unique: [['name']],
  relations: {
    roles: manyToMany('Role', 'RolePermission'),
    rolePermissions: hasMany('RolePermission', 'permission_id'),
  },
});
