import { integer, text } from '../lib/model/columns.ts';
import { defineModel } from '../lib/model/model.ts';

/** Work on the records of earlier versions that takes too long for one transaction, and how much of it is left. */
export const Upgrade = defineModel('Upgrade', {
  table: 'upgrades',
  key: 'upgrade_id',
  columns: {
    name: text(60),
    /** The highest key of the records that nobody has looked at yet; 0 when all is done. */
    last_open: integer(),
  },
  stamps: 'none',
  unique: [['name']],
});
