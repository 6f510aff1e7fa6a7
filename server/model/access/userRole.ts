import { integer } from '../../lib/model/columns.ts';
import { defineModel } from '../../lib/model/model.ts';
import { belongsTo } from '../../lib/model/relations.ts';

/** A role that a user has, in all the company or bound to one location. */
export const UserRole = defineModel('UserRole', {
  table: 'user_roles',
  key: 'user_role_id',
  columns: {
    user_id: integer().references('users', 'cascade'),
    role_id: integer().references('roles', 'cascade'),
    location_id: integer().nullable().references('locations'),
  },
  stamps: 'none',
  indexes: [['user_id'], ['role_id'], ['location_id']],
  relations: {
    user: belongsTo('User', 'user_id'),
    role: belongsTo('Role', 'role_id'),
    location: belongsTo('Location', 'location_id'),
  },
});
