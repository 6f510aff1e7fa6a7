import type { QueryState } from '../../shell/records/lists.ts';
import { useTexts } from '../../shell/texts/useTexts.ts';
import { Figures } from '../../shell/ui/Figures.tsx';
import { MAX_NEWEST_MOVEMENTS, type Movement } from './movements.ts';

interface MovementFiguresProps {
  movements: QueryState<Movement[]>;
  isFiltered: boolean;
}

/** The number of newest movements of each kind. */
export function MovementFigures({ movements, isFiltered }: MovementFiguresProps) {
  const { t } = useTexts();
  const countRows = (isCounted: (movement: Movement) => boolean) => movements.data?.filter(isCounted).length;
  return (
    <Figures
      hasFailed={movements.error !== null}
      figures={[
        {
          label: t(isFiltered ? 'stockMovements.figures.filtered' : 'stockMovements.figures.all'),
          value: countRows(() => true),
          note: t('stockMovements.figures.newest', { count: MAX_NEWEST_MOVEMENTS }),
        },
        { label: t('stockMovements.figures.in'), value: countRows(row => row.movement_type === 'IN') },
        { label: t('stockMovements.figures.out'), value: countRows(row => row.movement_type === 'OUT') },
        {
          label: t('stockMovements.figures.adjustments'),
          value: countRows(row => row.reference_type === 'ADJUSTMENT'),
        },
      ]}
    />
  );
}
