/*
 * Loads the recent trace events once and feeds the figures, the timeline and the summary by entity
 * from that one result, so they agree with each other. Records are normalized on their way out of
 * the query, and the children work with TraceEvent objects only. The reload button fetches again.
 * If the first load fails, a failure notice replaces the tabs.
 */
import { RotateCw } from 'lucide-react';
import { useApiQuery } from '../../shell/records/useApiQuery.ts';
import { useTexts } from '../../shell/texts/useTexts.ts';
import { CardHead } from '../../shell/ui/CardHead.tsx';
import { Figures } from '../../shell/ui/Figures.tsx';
import { ResponsiveButton } from '../../shell/ui/ResponsiveButton.tsx';
import { Failure } from '../../shell/ui/Signs.tsx';
import { Tabs } from '../../shell/ui/Tabs.tsx';
import { EventCatalog } from './EventCatalog.tsx';
import { EventsByEntity } from './EventsByEntity.tsx';
import { EventTimeline } from './EventTimeline.tsx';
import { normalizeTraceEvent, summarizeEntities, type TraceRecord } from './traceEvents.ts';
import './events.css';

const TRACES_PATH = '/domain-event-traces';
const MAX_EVENTS = 200;
/**
 * Defined outside the component so that the query gets the same function on each render.
 */
const normalizeTraceEvents = (records: TraceRecord[]) => records.map(normalizeTraceEvent);

/** Log of recent domain events, for troubleshooting. */
export function EventsViewer() {
  const { t } = useTexts();
  const query = useApiQuery(`${TRACES_PATH}?limit=${MAX_EVENTS}`, { select: normalizeTraceEvents });
  const events = query.data ?? [];
  // Until data has arrived the value is undefined instead of a misleading 0. An empty result is
  // still truthy, so it does show 0.
  const figure = (name: 'total' | 'errors' | 'entities' | 'traces', count: number) => ({
    label: t(`domainEvents.${name}`),
    note: t(`domainEvents.${name}Note`),
    value: query.data && count,
  });
  // The figures and summaries cover the loaded events, for which the request sets a limit of 200,
  // not the whole log. Traces are counted by distinct traceId: events of traces a, a and b give 2.
  const entities = summarizeEntities(events);
  return (
    <>
      <section className="card">
        <CardHead title={t('domainEvents.title')} note={t('domainEvents.note')}>
          <ResponsiveButton
            icon={RotateCw}
            label={t('domainEvents.reload')}
            isBusy={query.isFetching}
            onClick={() => query.refetch()}
          >
            {t(query.isFetching ? 'common.loading' : 'domainEvents.reload')}
          </ResponsiveButton>
        </CardHead>
        {query.isLoadingError && <Failure of={query} />}
      </section>
      <Figures
        hasFailed={query.isLoadingError}
        figures={[
          figure('total', events.length),
          figure('errors', events.filter(({ status }) => status === 'error').length),
          figure('entities', entities.length),
          figure('traces', new Set(events.map(({ traceId }) => traceId)).size),
        ]}
      />
      {!query.isLoadingError && (
        <Tabs
          label={t('domainEvents.views')}
          tabs={[
            {
              name: 'timeline',
              text: t('domainEvents.timeline'),
              content: <EventTimeline query={query} />,
            },
            {
              name: 'entities',
              text: t('domainEvents.entities'),
              content: <EventsByEntity entities={entities} />,
            },
            { name: 'catalog', text: t('domainEvents.catalog'), content: <EventCatalog /> },
          ]}
        />
      )}
    </>
  );
}
