import { dateTime, integer, longText, text } from '../../lib/model/columns.ts';
import { defineModel } from '../../lib/model/model.ts';
import { hasMany } from '../../lib/model/relations.ts';
import { now, stamps } from './cashColumns.ts';

/** Session of a terminal's registers, from opening to closing. */
export const RegisterSession = defineModel('RegisterSession', {
  table: 'pos_register_sessions',
  key: 'session_id',
  columns: {
    company_id: integer(),
    terminal_id: integer().references('PosTerminal', 'keep'),
    /** Location of the terminal at that time. The terminal may have been moved or deleted since. */
    location_id: integer().nullable().references('Location'),
    /** The user who opened the session. */
    user_id: integer().nullable().references('User', 'keep'),
    closed_by: integer().nullable().references('User', 'keep').as('closer'),
    status: text(20).default('OPEN'),
    opening_description: longText().nullable(),
    closing_description: longText().nullable(),
    opened_at: now,
    closed_at: dateTime().nullable(),
    ...stamps,
  },
  stamps: 'none',
  indexes: [
    ['company_id'],
    { name: 'ix_pos_register_sessions_terminal_status', columns: ['terminal_id', 'status'] },
    // For the search of the session that was open at a given time.
    ['terminal_id', 'opened_at'],
  ],
  relations: {
    methods: hasMany('RegisterSessionMethod', 'session_id'),
  },
});
