import { integer, largeJson, text } from '../lib/model/columns.ts';
import { defineModel } from '../lib/model/model.ts';

/**
 * Idempotency record of a request that was carried out. The row stays, so that the same request is never carried out
 * again. The response is kept only as long as a device that lost it may ask for it.
 */
export const CompletedRequest = defineModel('CompletedRequest', {
  table: 'completed_requests',
  key: 'completed_request_id',
  columns: {
    company_id: integer().references('Company'),
    request_id: text(100),
    /** The open tab that the request charged, by the key that the device gave it. */
    tab_id: text(100).nullable(),
    operation: text(100),
    /** Distinguishes a repeated request from a different one with the same id. */
    body_digest: text(64),
    answer: largeJson().nullable(),
  },
  stamps: 'created',
  unique: [
    ['company_id', 'request_id'],
    ['company_id', 'tab_id'],
  ],
});
