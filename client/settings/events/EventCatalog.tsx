/*
 * Displays a fixed reference list of domain events, each with its entity type, stage, translated
 * description and sample payload. The content comes entirely from the constant below, so a new
 * event is documented by adding an entry there and a matching text.
 */
import { useTexts } from '../../shell/texts/useTexts.ts';
import { Button } from '../../shell/ui/Button.tsx';
import { CardHead } from '../../shell/ui/CardHead.tsx';
import { Badge } from '../../shell/ui/Signs.tsx';
import { JsonBlock } from './eventDisplay.tsx';

/**
 * Each key must be unique, as it is also the React key of its list item. The text property is the
 * last part of a key under domainEvents.descriptions, and the const assertion keeps it a literal
 * that can be checked against the dictionary. The stage is stated separately, because it does not
 * follow from the key: "sale.commit.committed" has the stage "completed".
 */
const EVENTS = [
  {
    key: 'sale.create.started',
    text: 'saleStarted',
    entityType: 'sale',
    stage: 'started',
    example: { company_id: 1, location_id: 1, sale_items_count: 1 },
  },
  {
    key: 'stock.validation.completed',
    text: 'stockValidated',
    entityType: 'stock',
    stage: 'completed',
    example: { location_id: 1 },
  },
  {
    key: 'sale.commit.committed',
    text: 'saleCommitted',
    entityType: 'sale',
    stage: 'completed',
    example: { sale_id: 19, invoice_number: 'POS-20260415-0006' },
  },
  {
    key: 'sale.commit.committed.connector.failed',
    text: 'connectorFailed',
    entityType: 'invoice',
    stage: 'failed',
    example: { hook_id: 'billing-sale-committed', connector_name: 'billing-api' },
  },
] as const;

/** Reference of the domain events, for developers of integrations. */
export function EventCatalog() {
  const { t } = useTexts();
  return (
    <section className="card">
      <CardHead isPart title={t('domainEvents.catalogTitle')} note={t('domainEvents.catalogNote')} />
      <ul className="card-body stack event-parts">
        {EVENTS.map(({ key, text, entityType, stage, example }) => (
          <li key={key} className="stack">
            <h3>{key}</h3>
            <p>
              <Badge>{entityType}</Badge> <Badge>{stage}</Badge>
            </p>
            <p className="note">{t(`domainEvents.descriptions.${text}`)}</p>
            <JsonBlock title={t('domainEvents.example')} value={example} />
            <Button disabled>{t('domainEvents.editDefinition')}</Button>
          </li>
        ))}
      </ul>
    </section>
  );
}
