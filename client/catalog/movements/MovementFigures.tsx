import type { Reading } from '../../shell/records/lists.ts';
import { useTexts } from '../../shell/texts/useTexts.ts';
import { Figures } from '../../shell/ui/Figures.tsx';
import { type Movement, NEWEST } from './movements.ts';

interface MovementFiguresProps {
  movements: Reading<Movement[]>;
  isFiltered: boolean;
}

/** How many of the newest movements there are of each kind. */
export function MovementFigures({ movements, isFiltered }: MovementFiguresProps) {
  const { t } = useTexts();
  const count = (isCounted: (movement: Movement) => boolean) => movements.data?.filter(isCounted).length;
  return (
    <Figures
      hasFailed={movements.error !== null}
      figures={[
        {
          label: t(isFiltered ? 'stockMovements.figures.filtered' : 'stockMovements.figures.all'),
          value: count(() => true),
          note: t('stockMovements.figures.newest', { count: NEWEST }),
        },
        { label: t('stockMovements.figures.in'), value: count(row => row.movement_type === 'IN') },
        { label: t('stockMovements.figures.out'), value: count(row => row.movement_type === 'OUT') },
        {
          label: t('stockMovements.figures.adjustments'),
          value: count(row => row.reference_type === 'ADJUSTMENT'),
        },
      ]}
    />
  );
}
