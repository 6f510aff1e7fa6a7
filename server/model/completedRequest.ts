import { integer, largeJson, text } from '../lib/model/columns.ts';
import { defineModel } from '../lib/model/model.ts';

/** A request that was carried out, with its answer, so that a device that lost the answer can ask again. */
export const CompletedRequest = defineModel('CompletedRequest', {
  table: 'completed_requests',
  key: 'completed_request_id',
  columns: {
    company_id: integer().references('companies'),
    request_id: text(100),
    operation: text(100),
    /** Tells whether the same request came again, or another one under its id. */
    body_digest: text(64),
    answer: largeJson().nullable(),
  },
  stamps: 'created',
  unique: [['company_id', 'request_id']],
});
