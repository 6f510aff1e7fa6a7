import { useQuery } from '@tanstack/react-query';
import { RotateCw } from 'lucide-react';
import { request } from '../../shell/session/api.ts';
import { useTexts } from '../../shell/texts/useTexts.ts';
import { Button } from '../../shell/ui/Button.tsx';
import { Figures } from '../../shell/ui/Figures.tsx';
import { Failure } from '../../shell/ui/Signs.tsx';
import { Tabs } from '../../shell/ui/Tabs.tsx';
import { EventCatalog } from './EventCatalog.tsx';
import { EventEntities } from './EventEntities.tsx';
import { EventTimeline } from './EventTimeline.tsx';
import { normalizeTraceEvent, summarizeEntities, type TraceRecord } from './traceEvents.ts';
import './events.css';

const MOST = 200;

/** What the system has done lately, for whoever looks for a fault. */
export function EventsViewer() {
  const { t } = useTexts();
  const query = useQuery({
    queryKey: ['/domain-event-traces'],
    queryFn: async () => {
      const { data } = await request<TraceRecord[]>(`/domain-event-traces?limit=${MOST}`);
      return data.map(normalizeTraceEvent);
    },
  });
  const events = query.data ?? [];
  const figure = (label: string, note: string, count: number) => ({
    label,
    note,
    value: query.isSuccess ? String(count) : undefined,
  });
  const entities = summarizeEntities(events);
  return (
    <>
      <section className="card">
        <div className="list-head">
          <div>
            <h1 className="title">{t('domainEvents.title')}</h1>
            <p className="note">{t('domainEvents.note')}</p>
          </div>
          <div className="actions">
            <Button
              icon={RotateCw}
              aria-label={t('domainEvents.reload')}
              isBusy={query.isFetching}
              onClick={() => query.refetch()}
            >
              <span className="word">{t(query.isFetching ? 'common.loading' : 'domainEvents.reload')}</span>
            </Button>
          </div>
        </div>
        {query.error && <Failure of={query} />}
      </section>
      <Figures
        hasFailed={query.isError}
        figures={[
          figure(t('domainEvents.total'), t('domainEvents.totalNote'), events.length),
          figure(
            t('domainEvents.errors'),
            t('domainEvents.errorsNote'),
            events.filter(({ status }) => status === 'error').length,
          ),
          figure(t('domainEvents.entities'), t('domainEvents.entitiesNote'), entities.length),
          figure(
            t('domainEvents.traces'),
            t('domainEvents.tracesNote'),
            new Set(events.map(({ traceId }) => traceId)).size,
          ),
        ]}
      />
      {!query.error && (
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
              content: <EventEntities entities={entities} />,
            },
            { name: 'catalog', text: t('domainEvents.catalog'), content: <EventCatalog /> },
          ]}
        />
      )}
    </>
  );
}
