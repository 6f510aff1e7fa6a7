/*
 * Shows one traced event in full, with its payload and result as JSON, followed by the sequence of
 * events that share its trace ID. It loads nothing itself, so the sequence reaches only as far as
 * the list handed in by the caller.
 */
import { useTexts } from '../../shell/texts/useTexts.ts';
import { DetailsList } from '../../shell/ui/DetailsList.tsx';
import { Badge } from '../../shell/ui/Signs.tsx';
import { formatTraceDate, JsonBlock, StatusBadge } from './eventDisplay.tsx';
import type { TraceEvent } from './traceEvents.ts';

interface EventDetailsProps {
  event: TraceEvent;
  /** All events. Those with the same trace ID are listed as its sequence. */
  events: readonly TraceEvent[];
}

/**
 * The sequence keeps the order of the events array and includes the shown event too if it is in
 * there. An empty error message is passed on as undefined, the same as a missing one.
 */
export function EventDetails({ event, events }: EventDetailsProps) {
  const { t } = useTexts();
  return (
    <>
      <p>
        <strong>{event.eventName}</strong> <StatusBadge status={event.status} />{' '}
        <Badge>{event.entityType}</Badge>
      </p>
      <DetailsList
        details={[
          ['Trace ID', event.traceId],
          ['Source', event.source],
          [t('domainEvents.date'), formatTraceDate(event.createdAt)],
          [t('domainEvents.error'), event.errorMessage || undefined],
        ]}
      />
      <JsonBlock title="Payload" value={event.payload} />
      <JsonBlock title="Result" value={event.result} />
      <h3>{t('domainEvents.sequence')}</h3>
      <ul className="event-parts">
        {events
          .filter(({ traceId }) => traceId === event.traceId)
          .map(({ id, eventName, status, createdAt }) => (
            <li key={id}>
              {eventName} <StatusBadge status={status} />
              <p className="note">{formatTraceDate(createdAt)}</p>
            </li>
          ))}
      </ul>
    </>
  );
}
