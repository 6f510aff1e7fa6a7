import { integer } from '../../lib/model/columns.ts';
import { defineModel } from '../../lib/model/model.ts';

/** A role of a user, for the whole company or for one location. */
export const UserRole = defineModel('UserRole', {
  table: 'user_roles',
  key: 'user_role_id',
  columns: {
    user_id: integer().references('User', 'cascade'),
    role_id: integer().references('Role', 'cascade'),
    location_id: integer().nullable().references('Location'),
  },
  stamps: 'none',
  indexes: [['user_id'], ['role_id'], ['location_id']],
});
