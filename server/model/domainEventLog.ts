import { integer, longText, text } from '../lib/model/columns.ts';
import { defineModel } from '../lib/model/model.ts';

/** Event of the event bus, with its result. Append-only. */
export const DomainEventLog = defineModel('DomainEventLog', {
  table: 'domain_event_logs',
  key: 'event_log_id',
  columns: {
    /** Groups the events that one action caused. */
    trace_id: text(100).nullable(),
    parent_trace_id: text(100).nullable(),
    company_id: integer().nullable(),
    actor_id: integer().nullable(),
    entity_type: text(80).nullable(),
    entity_id: integer().nullable(),
    event_name: text(190).nullable().truncated(),
    status: text(20).default('info'),
    source: text(190).nullable().truncated(),
    /** JSON texts, cut to the length of the column. */
    payload_json: longText().nullable().truncated(),
    result_json: longText().nullable().truncated(),
    error_message: longText().nullable().truncated(),
  },
  indexes: [['company_id'], ['trace_id']],
});
