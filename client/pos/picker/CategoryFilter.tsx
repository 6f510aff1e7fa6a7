import { useTexts } from '../../shell/texts/useTexts.ts';
import { Button } from '../../shell/ui/Button.tsx';

/** Nobody pushes more of them aside to find one; the search is quicker. */
const MOST_CHIPS = 8;

interface CategoryFilterProps {
  categories: readonly string[];
  /** Empty for all of them. */
  category: string;
  choose: (category: string) => void;
  isCompact: boolean;
}

export function CategoryFilter({ categories, category, choose, isCompact }: CategoryFilterProps) {
  const { t } = useTexts();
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
        <option value="">{t('productPicker.allCategories')}</option>
        {categories.map(name => (
          <option key={name}>{name}</option>
        ))}
      </select>
    </>
  );
}
