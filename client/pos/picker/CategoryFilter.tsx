import { useMemo } from 'react';
import type { ProductChoice } from '../../catalog/records.ts';
import { useTexts } from '../../shell/texts/useTexts.ts';
import { Button } from '../../shell/ui/Button.tsx';
import { Options } from '../../shell/ui/Field.tsx';

/** Nobody pushes more of them aside to find one; the search is quicker. */
const MOST_CHIPS = 8;

interface CategoryFilterProps {
  products: readonly ProductChoice[] | undefined;
  /** Empty for all of them. */
  category: string;
  choose: (category: string) => void;
  isCompact: boolean;
}

export function CategoryFilter({ products = [], category, choose, isCompact }: CategoryFilterProps) {
  const { t } = useTexts();
  const categories = useMemo(() => {
    const names = products.map(product => product.category?.name ?? '');
    return [...new Set(names)].filter(Boolean).sort((a, b) => a.localeCompare(b));
  }, [products]);
  const chipOf = (name: string) => (
    <Button key={name} aria-pressed={name === category} onClick={() => choose(name)}>
      {name || t('productPicker.all')}
    </Button>
  );
  if (isCompact) return <div className="chips">{['', ...categories.slice(0, MOST_CHIPS)].map(chipOf)}</div>;
  return (
    <>
      {chipOf('')}
      <select
        className="input"
        aria-label={t('productPicker.category')}
        value={category}
        onChange={event => choose(event.target.value)}
      >
        <Options of={['', ...categories].map(name => [name, name || t('productPicker.allCategories')])} />
      </select>
    </>
  );
}
