import { useTexts } from '../../shell/texts/useTexts.ts';
import { Button } from '../../shell/ui/Button.tsx';
import { Options } from '../../shell/ui/Field.tsx';

/** With more categories, searching is quicker than scrolling through them. */
const MAX_CHIPS = 8;

interface CategoryFilterProps {
  categories: readonly string[];
  /** Selected category; empty for all. */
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
  if (isCompact) {
    const chips = categories.filter((name, index) => index < MAX_CHIPS || name === category);
    return <div className="chips">{['', ...chips].map(chipOf)}</div>;
  }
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
