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
    event_name: text(190).nullable().cut(),
    status: text(20).default('info'),
    source: text(190).nullable().cut(),
    /** JSON texts, cut to the length of the column. */
    payload_json: longText().nullable().cut(),
    result_json: longText().nullable().cut(),
    error_message: longText().nullable().cut(),
  },
  indexes: [['company_id'], ['trace_id']],
});
