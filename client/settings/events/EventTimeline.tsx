/*
 * Shows the loaded trace events as a filterable table together with the details of one event. The
 * parent passes in the query; the state kept here is the filter values and the id of the chosen
 * event. The controls in the card head change the filter, which narrows the table through
 * matchesFilter but leaves the details and the entity options alone. Clicking an event name stores
 * its id, and the next render looks that event up again and hands it to EventDetails.
 */
import { ListTree } from 'lucide-react';
import { useRef, useState } from 'react';
import type { QueryState } from '../../shell/records/lists.ts';
import { useTexts } from '../../shell/texts/useTexts.ts';
import { CardHead } from '../../shell/ui/CardHead.tsx';
import { type Column, DataTable } from '../../shell/ui/DataTable.tsx';
import { Options } from '../../shell/ui/Field.tsx';
import { SearchBox } from '../../shell/ui/ListCard.tsx';
import { Badge, Empty } from '../../shell/ui/Signs.tsx';
import { EventDetails } from './EventDetails.tsx';
import { EntityIcon, formatTraceDate, StatusBadge } from './eventDisplay.tsx';
import { matchesFilter, STATUSES, type TraceEvent } from './traceEvents.ts';

/** List of events with filters, and the details of the selected one. */
export function EventTimeline({ query }: { query: QueryState<TraceEvent[]> }) {
  const { t } = useTexts();
  // The value 'all' switches the status or entity condition off in matchesFilter. Setting the
  // state replaces the whole object, so each control copies the other values first.
  const [filter, setFilter] = useState({ search: '', status: 'all', entity: 'all' });
  const [chosen, choose] = useState<number>();
  const details = useRef<HTMLElement>(null);
  const events = query.data ?? [];
  // Looked up by id on each render, so that after a reload the details show the new data of the
  // same event. With nothing chosen, or when the chosen id is no longer among the events, the
  // first event takes its place.
  const event = events.find(({ id }) => id === chosen) ?? events[0];
  // Taken from the unfiltered events, so that choosing one entity doesn't remove the others from
  // the select. A Set keeps the order of first appearance: sale, stock, sale gives sale, stock.
  const entities = [...new Set(events.map(({ entityType }) => entityType))];
  const show = ({ id }: TraceEvent) => {
    choose(id);
    // Scrolls to the details, which are below the list on a phone.
    details.current?.scrollIntoView({ block: 'nearest' });
  };
  const columns: Column<TraceEvent>[] = [
    {
      title: t('domainEvents.event'),
      place: 'item-cell',
      // Comparing by identity works because filter() passes on the same objects among which the
      // event was found. If the filter hides the chosen event, no button is pressed, though its
      // details stay visible.
      cell: each => (
        <button type="button" className="event-name" aria-pressed={each === event} onClick={() => show(each)}>
          <strong>{each.eventName}</strong>
          <small className="note">{each.source}</small>
        </button>
      ),
    },
    {
      title: t('domainEvents.entity'),
      // An id that converts to 0, such as '0', gets no badge. Text that isn't a number gives NaN,
      // which differs from 0, so it is shown.
      cell: ({ entityType, entityId }) => (
        <span className="event-entity">
          <EntityIcon entityType={entityType} />
          <span>
            {entityType} {Number(entityId) !== 0 && <Badge>#{entityId}</Badge>}
          </span>
        </span>
      ),
    },
    {
      title: t('domainEvents.status'),
      place: 'figure',
      cell: ({ status }) => <StatusBadge status={status} />,
    },
    {
      title: t('domainEvents.date'),
      place: 'detail',
      cell: ({ createdAt }) => formatTraceDate(createdAt),
    },
  ];

  // The table receives the query's own state with the data replaced by the filtered events. Data
  // that hasn't loaded stays undefined, which keeps it distinct from a filter without matches.
  return (
    <div className="event-log">
      <section className="card">
        <CardHead
          isPart
          title={t('domainEvents.reading')}
          note={t('domainEvents.readingNote')}
          tools={
            <>
              <SearchBox
                search={{ typed: filter.search, type: search => setFilter({ ...filter, search }) }}
                label={t('domainEvents.search')}
              />
              <select
                className="input"
                aria-label={t('domainEvents.status')}
                value={filter.status}
                onChange={({ target }) => setFilter({ ...filter, status: target.value })}
              >
                <option value="all">{t('domainEvents.allStatuses')}</option>
                <Options of={STATUSES.map(status => [status, status[0]?.toUpperCase() + status.slice(1)])} />
              </select>
              <select
                className="input"
                aria-label={t('domainEvents.entity')}
                value={filter.entity}
                onChange={({ target }) => setFilter({ ...filter, entity: target.value })}
              >
                <option value="all">{t('domainEvents.allEntities')}</option>
                <Options of={entities.map(entity => [entity, entity])} />
              </select>
            </>
          }
        />
        <DataTable
          query={{ ...query, data: query.data?.filter(each => matchesFilter(filter, each)) }}
          columns={columns}
          keyOf={({ id }) => id}
          hasRowDetails={false}
          empty={<Empty icon={ListTree} title={t('domainEvents.empty')} />}
        />
      </section>
      <section className="card" ref={details}>
        <CardHead isPart title={t('domainEvents.details')} note={t('domainEvents.detailsNote')} />
        <div className="card-body stack">
          {event ? <EventDetails event={event} events={events} /> : <p>{t('domainEvents.chooseOne')}</p>}
        </div>
      </section>
    </div>
  );
}
