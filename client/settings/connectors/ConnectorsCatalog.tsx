import { Cable, Plus } from 'lucide-react';
import { useState } from 'react';
import { toastService } from '../../shell/notifications.ts';
import { useTexts } from '../../shell/texts/useTexts.ts';
import { Button } from '../../shell/ui/Button.tsx';
import { Choice } from '../../shell/ui/Choices.tsx';
import { SearchBox } from '../../shell/ui/ListCard.tsx';
import { Badge, Empty } from '../../shell/ui/Signs.tsx';
import { type ConnectorCategory, connectorCatalog } from './connectorCatalog.ts';
import './connectors.css';

const CATEGORIES = ['all', 'popular', 'universal', 'enterprise'] as const;
const STRONG_BADGES = ['Recommended', 'Enterprise'];

/** What could be connected. So far it can only be looked at. */
export function ConnectorsCatalog() {
  const { t } = useTexts();
  const [category, setCategory] = useState<ConnectorCategory | 'all'>('all');
  const [typed, type] = useState('');
  const search = typed.toLowerCase();
  const shown = connectorCatalog.filter(
    ({ id, name, ...connector }) =>
      (category === 'all' || connector.category === category) &&
      [name, t(`connectors.descriptions.${id}`)].some(text => text.toLowerCase().includes(search)),
  );
  return (
    <section className="card">
      <div className="list-head">
        <div>
          <h1 className="title">{t('connectors.title')}</h1>
          <p className="note not-phone">{t('connectors.note')}</p>
        </div>
        <div className="tools">
          <SearchBox search={{ typed, type }} label={t('connectors.search')} />
          <Choice
            label={t('connectors.category')}
            options={CATEGORIES.map(value => ({ value, text: t(`connectors.categories.${value}`) }))}
            value={category}
            onChoose={setCategory}
          />
        </div>
        <div className="actions">
          <Button icon={Plus} aria-label={t('connectors.add')} disabled>
            <span className="word">{t('connectors.add')}</span>
          </Button>
        </div>
      </div>
      {shown.length === 0 && (
        <Empty icon={Cable} title={t('connectors.empty')}>
          {t('connectors.emptyNote')}
        </Empty>
      )}
      <ul className="parted connectors">
        {shown.map(({ id, name, badge }) => (
          <li key={id}>
            <h2>
              {name} <Badge {...(STRONG_BADGES.includes(badge) && { tone: 'brand' })}>{badge}</Badge>
            </h2>
            <p className="note">{t(`connectors.descriptions.${id}`)}</p>
            <div>
              <Button
                onClick={() =>
                  toastService.success(t('connectors.chosen'), t('connectors.chosenNote', { name }))
                }
              >
                {t('connectors.connect')}
              </Button>
              <Button
                kind="quiet"
                onClick={() =>
                  toastService.success(t('connectors.toConfigure'), t('connectors.toConfigureNote', { name }))
                }
              >
                {t('connectors.configure')}
              </Button>
              <Button kind="quiet" disabled>
                {t('connectors.more')}
              </Button>
            </div>
          </li>
        ))}
      </ul>
    </section>
  );
}
