import { integer, largeJson, text } from '../lib/model/columns.ts';
import { defineModel } from '../lib/model/model.ts';

/**
 * A request that was carried out, with its answer for as long as a device that lost it may ask what was stored. The row
 * stays: the same request is never carried out again.
 */
export const CompletedRequest = defineModel('CompletedRequest', {
  table: 'completed_requests',
  key: 'completed_request_id',
  columns: {
    company_id: integer().references('Company'),
    request_id: text(100),
    /** The account at a counter that it charged, by the key that the device gave it. */
    tab_id: text(100).nullable(),
    operation: text(100),
    /** Tells whether the same request came again, or another one under its id. */
    body_digest: text(64),
    answer: largeJson().nullable(),
  },
  stamps: 'created',
  unique: [
    ['company_id', 'request_id'],
    ['company_id', 'tab_id'],
  ],
});
