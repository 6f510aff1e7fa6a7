import { boundedText } from '../../lib/model/columns.ts';
import { defineModel } from '../../lib/model/model.ts';
import { hasMany, manyToMany } from '../../lib/model/relations.ts';

/** A single permission that roles can have, named by resource and action: "products.read". */
export const Permission = defineModel('Permission', {
  table: 'permissions',
  key: 'permission_id',
  columns: {
    name: boundedText(1, 120).notEmpty(),
    description: boundedText(0, 255).nullable(),
  },
  unique: [['name']],
  relations: {
    roles: manyToMany('Role', 'RolePermission'),
    rolePermissions: hasMany('RolePermission', 'permission_id'),
  },
});
