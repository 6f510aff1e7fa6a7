import { integer, sized } from '../../lib/model/columns.ts';
import { defineModel } from '../../lib/model/model.ts';
import { hasMany, manyToMany } from '../../lib/model/relations.ts';
import { VALIDATION } from '../../utils/constants.ts';

/** A named set of permissions, shared by every company. */
export const Role = defineModel('Role', {
  table: 'roles',
  key: 'role_id',
  columns: {
    name: sized(VALIDATION.ROLE_NAME_MIN_LENGTH, VALIDATION.ROLE_NAME_MAX_LENGTH).notEmpty(),
    description: sized(0, VALIDATION.ROLE_DESCRIPTION_MAX_LENGTH).nullable(),
    /** The company that made the role. Those that come with the system have none. */
    company_id: integer().nullable().references('companies'),
    /** Earlier versions forgot who had made a role: any company up to this one may have. */
    last_possible_maker: integer().nullable().references('companies'),
  },
  stamps: 'none',
  unique: [['name']],
  relations: {
    users: manyToMany('User', { through: 'UserRole', column: 'role_id', otherColumn: 'user_id' }),
    permissions: manyToMany('Permission', {
      through: 'RolePermission',
      column: 'role_id',
      otherColumn: 'permission_id',
    }),
    userRoles: hasMany('UserRole', 'role_id'),
    rolePermissions: hasMany('RolePermission', 'role_id'),
  },
});
