import { integer, sized } from '../../lib/model/columns.ts';
import { defineModel } from '../../lib/model/model.ts';
import { hasMany, manyToMany } from '../../lib/model/relations.ts';
import { VALIDATION } from '../../utils/constants.ts';

/** A named set of permissions of one company. */
export const Role = defineModel('Role', {
  table: 'roles',
  key: 'role_id',
  columns: {
    name: sized(VALIDATION.ROLE_NAME_MIN_LENGTH, VALIDATION.ROLE_NAME_MAX_LENGTH).notEmpty(),
    description: sized(0, VALIDATION.ROLE_DESCRIPTION_MAX_LENGTH).nullable(),
    /** None for those that come with the system: nobody changes these, and each company has its own in their place. */
    company_id: integer().nullable().references('Company'),
    /** The role in whose place this one stands. People of the company, and their tokens, may still name that one. */
    stands_for: integer().nullable(),
  },
  stamps: 'none',
  unique: [['company_id', 'name']],
  relations: {
    users: manyToMany('User', 'UserRole'),
    permissions: manyToMany('Permission', 'RolePermission'),
    userRoles: hasMany('UserRole', 'role_id'),
    rolePermissions: hasMany('RolePermission', 'role_id'),
  },
});
