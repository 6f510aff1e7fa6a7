import { integer, text } from '../lib/model/columns.ts';
import { defineModel } from '../lib/model/model.ts';

/** Last number assigned in a series, such as the sales of one day. */
export const DocumentNumber = defineModel('DocumentNumber', {
  table: 'document_numbers',
  key: 'document_number_id',
  columns: {
    series: text(60),
    last_number: integer(),
  },
  stamps: 'none',
  unique: [['series']],
});
