/*
 * Lists the connector catalogue with a text search and a category choice. Both filters live in
 * local state and are applied to the static list on each render, so nothing is loaded. The buttons
 * on an entry only raise toasts or are disabled, and no request is sent from here.
 */
import { Cable, Plus } from 'lucide-react';
import { useState } from 'react';
import { toastService } from '../../shell/notifications.ts';
import { useTexts } from '../../shell/texts/useTexts.ts';
import { Button } from '../../shell/ui/Button.tsx';
import { CardHead } from '../../shell/ui/CardHead.tsx';
import { RadioGroup } from '../../shell/ui/Choices.tsx';
import { SearchBox } from '../../shell/ui/ListCard.tsx';
import { ResponsiveButton } from '../../shell/ui/ResponsiveButton.tsx';
import { Badge, Empty } from '../../shell/ui/Signs.tsx';
import { connectorCatalog } from './connectorCatalog.ts';
import './connectors.css';

/**
 * "all" occurs on no connector; it switches the category filter off. The other values must equal
 * the categories in connectorCatalog, and each one also needs a text under connectors.categories.
 * The const assertion turns them into the union type that the state below uses.
 */
const CATEGORIES = ['all', 'popular', 'universal', 'enterprise'] as const;
/**
 * Badges that get the brand tone. They are compared exactly with the catalogue's badge texts, so
 * renaming one there without changing it here drops its emphasis.
 */
const STRONG_BADGES = ['Recommended', 'Enterprise'];

/** Catalogue of connectors. None of them can be connected yet. */
export function ConnectorsCatalog() {
  const { t } = useTexts();
  const [category, setCategory] = useState<(typeof CATEGORIES)[number]>('all');
  const [typed, type] = useState('');
  // Lowercased once here, as the names and descriptions are in the filter, so case plays no part
  // in the search.
  const search = typed.toLowerCase();
  // Both conditions must hold. Typing "stri" under "popular" finds Stripe by its name, but under
  // "enterprise" its category rules it out whatever the text. Descriptions are searched as
  // translated, so results can differ by language. An empty search matches every text and leaves
  // only the category to decide.
  const shown = connectorCatalog.filter(
    ({ id, name, ...connector }) =>
      (category === 'all' || connector.category === category) &&
      [name, t(`connectors.descriptions.${id}`)].some(text => text.toLowerCase().includes(search)),
  );
  return (
    <section className="card">
      <CardHead
        title={t('connectors.title')}
        note={t('connectors.note')}
        hasSpareNote
        tools={
          <>
            <SearchBox search={{ typed, type }} label={t('connectors.search')} />
            <RadioGroup
              label={t('connectors.category')}
              options={CATEGORIES.map(value => ({ value, text: t(`connectors.categories.${value}`) }))}
              value={category}
              onChoose={setCategory}
            />
          </>
        }
      >
        <ResponsiveButton icon={Plus} label={t('connectors.add')} disabled />
      </CardHead>
      {shown.length === 0 && (
        <Empty icon={Cable} title={t('connectors.empty')}>
          {t('connectors.emptyNote')}
        </Empty>
      )}
      <ul className="parted connectors">
        {shown.map(({ id, name, badge }) => (
          <li key={id}>
            <h2>
              {name} <Badge tone={STRONG_BADGES.includes(badge) ? 'brand' : undefined}>{badge}</Badge>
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
