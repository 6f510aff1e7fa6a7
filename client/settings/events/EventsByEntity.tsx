/*
 * Renders the summaries that EventsViewer computes with summarizeEntities as a list, one item per
 * entity type, without any state or sorting of its own.
 */
import { Boxes } from 'lucide-react';
import { useTexts } from '../../shell/texts/useTexts.ts';
import { CardHead } from '../../shell/ui/CardHead.tsx';
import { Badge, Empty } from '../../shell/ui/Signs.tsx';
import { EntityIcon, formatTraceDate } from './eventDisplay.tsx';
import type { summarizeEntities } from './traceEvents.ts';

/** Number of events and errors for each type of entity. */
export function EventsByEntity({ entities }: { entities: ReturnType<typeof summarizeEntities> }) {
  const { t } = useTexts();
  // The entity type can serve as key because summarizeEntities makes one group per type. Items
  // appear in the order received, so the sorting there decides what stands first. Without events,
  // the notice stands above an empty list.
  return (
    <section className="card">
      <CardHead isPart title={t('domainEvents.involved')} note={t('domainEvents.involvedNote')} />
      {entities.length === 0 && <Empty icon={Boxes} title={t('domainEvents.empty')} />}
      <ul className="card-body stack event-parts">
        {entities.map(({ entityType, total, errors, lastEventAt }) => (
          <li key={entityType} className="stack">
            <p className="with-sign">
              <EntityIcon entityType={entityType} />
              <strong>{entityType}</strong>
              <Badge>{t('domainEvents.count', { count: total })}</Badge>
            </p>
            <p>{t('domainEvents.errorCount', { count: errors })}</p>
            <p className="note">{t('domainEvents.lastEvent', { date: formatTraceDate(lastEventAt) })}</p>
          </li>
        ))}
      </ul>
    </section>
  );
}
