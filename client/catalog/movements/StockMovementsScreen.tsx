import { ArrowLeftRight } from 'lucide-react';
import { useState } from 'react';
import { QueryFilterButton, QueryFilterChips } from '../../shell/filter/QueryFilterButton.tsx';
import { useQueryFilter } from '../../shell/filter/useQueryFilter.ts';
import { useList } from '../../shell/records/lists.ts';
import { useApiQuery } from '../../shell/records/useApiQuery.ts';
import { useDate } from '../../shell/session/companySettings.ts';
import { useRights } from '../../shell/session/rights.ts';
import { useTexts } from '../../shell/texts/useTexts.ts';
import { DataTable } from '../../shell/ui/DataTable.tsx';
import { ListCard } from '../../shell/ui/ListCard.tsx';
import { AddButton } from '../../shell/ui/ResponsiveButton.tsx';
import { Empty } from '../../shell/ui/Signs.tsx';
import { MovementFigures } from './MovementFigures.tsx';
import { MAX_NEWEST_MOVEMENTS, type Movement, movementFilterFields } from './movements.ts';
import { StockMovementModal } from './StockMovementModal.tsx';
import { useMovementColumns } from './useMovementColumns.tsx';

const PATH = '/stockMovements';
/** Preset for users who may record adjustments, but no other movements. */
const ADJUSTMENT = { reference_type: 'ADJUSTMENT' } as const;
/** The form offers products and locations, so the user must be allowed to read them. */
const FORM_ACCESS = { withCashiers: true, offers: ['products', 'locations'] };

export default function StockMovementsScreen() {
  const { t } = useTexts();
  const [isAdding, setAdding] = useState(false);
  const mayAddAll = useRights('stockMovement', FORM_ACCESS).create;
  const mayAdjust = useRights('stockMovementAdjustment', FORM_ACCESS).create;
  const mayAdd = mayAddAll || mayAdjust;

  const newest = useApiQuery<Movement[]>(`${PATH}?page=1&limit=${MAX_NEWEST_MOVEMENTS}`);
  const filter = useQueryFilter(movementFilterFields(t, useDate()), newest);
  const list = useList<Movement>(PATH, {
    parameters: { sortBy: 'movement_id' },
    localRows: filter.filteredRows,
  });

  const addButton = mayAdd && (
    <AddButton
      label={t(mayAddAll ? 'stockMovements.addMovement' : 'stockMovements.addAdjustment')}
      onClick={() => setAdding(true)}
    />
  );
  return (
    <>
      <MovementFigures
        movements={filter.filteredRows ?? newest}
        isFiltered={filter.filteredRows !== undefined}
      />
      <ListCard
        title={t('stockMovements.title')}
        noun="stockMovements"
        list={list}
        action={addButton}
        hasSizes
        tools={
          <>
            <QueryFilterButton filter={filter} title={t('stockMovements.filters')} />
            <QueryFilterChips filter={filter} />
          </>
        }
      >
        <DataTable
          query={list.rows}
          columns={useMovementColumns()}
          keyOf={row => row.movement_id}
          empty={
            <Empty icon={ArrowLeftRight} title={t('stockMovements.noMovements')} action={addButton}>
              {!list.isNarrowed && t('stockMovements.emptyNote')}
            </Empty>
          }
        />
        {isAdding && (
          <StockMovementModal prefillData={mayAddAll ? {} : ADJUSTMENT} onClose={() => setAdding(false)} />
        )}
      </ListCard>
    </>
  );
}
