import { boundedText, integer } from '../../lib/model/columns.ts';
import { defineModel } from '../../lib/model/model.ts';
import { hasMany, manyToMany } from '../../lib/model/relations.ts';
import { VALIDATION } from '../../utils/constants.ts';

/** A named set of permissions of one company. */
export const Role = defineModel('Role', {
  table: 'roles',
  key: 'role_id',
  columns: {
    name: boundedText(VALIDATION.ROLE_NAME_MIN_LENGTH, VALIDATION.ROLE_NAME_MAX_LENGTH).notEmpty(),
    description: boundedText(0, VALIDATION.ROLE_DESCRIPTION_MAX_LENGTH).nullable(),
    /** Null for system roles, which cannot be changed: each company has copies of its own instead. */
    company_id: integer().nullable().references('Company'),
    /** The system role that this one replaces. Users of the company, and their tokens, may still refer to that one. */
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
