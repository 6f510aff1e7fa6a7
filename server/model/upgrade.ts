import { integer, text } from '../lib/model/columns.ts';
import { defineModel } from '../lib/model/model.ts';

/** Progress of a migration that takes too long for a single transaction. */
export const Upgrade = defineModel('Upgrade', {
  table: 'upgrades',
  key: 'upgrade_id',
  columns: {
    name: text(60),
    /** Highest key that is not migrated yet; 0 when the migration is complete. */
    last_open: integer(),
  },
  stamps: 'none',
  unique: [['name']],
});
