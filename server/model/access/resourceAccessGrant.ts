import { boolean, integer, text } from '../../lib/model/columns.ts';
import { defineModel } from '../../lib/model/model.ts';

/** Permission of one user for one action on a record, or on all records of its kind (`resource_id` 0). */
export const ResourceAccessGrant = defineModel('ResourceAccessGrant', {
  table: 'resource_access_grants',
  key: 'grant_id',
  columns: {
    company_id: integer().references('Company'),
    user_id: integer().references('User'),
    resource_type: text(80),
    resource_id: integer().default(0),
    action: text(80),
    is_allowed: boolean().default(true),
    /**
     * True if an allowed action also gives the user access to the record. Otherwise it only counts for users with
     * access.
     */
    gives_access: boolean().default(true),
    created_by: integer().nullable().references('User').as('creator'),
  },
  unique: [
    {
      name: 'ux_resource_access_grants_scope_action',
      columns: ['company_id', 'user_id', 'resource_type', 'resource_id', 'action'],
    },
  ],
  indexes: [
    { name: 'ix_resource_access_grants_resource', columns: ['company_id', 'resource_type', 'resource_id'] },
    { name: 'ix_resource_access_grants_user', columns: ['user_id'] },
  ],
});
