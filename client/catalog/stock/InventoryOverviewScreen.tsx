import { TriangleAlert, Warehouse } from 'lucide-react';
import { useMemo, useState } from 'react';
import { QueryFilterButton, QueryFilterChips } from '../../shell/filter/QueryFilterButton.tsx';
import { useQueryFilter } from '../../shell/filter/useQueryFilter.ts';
import { useTexts } from '../../shell/texts/useTexts.ts';
import { Button } from '../../shell/ui/Button.tsx';
import { DataTable } from '../../shell/ui/DataTable.tsx';
import { ListCard } from '../../shell/ui/ListCard.tsx';
import { Empty } from '../../shell/ui/Signs.tsx';
import { InventoryFigures } from './InventoryFigures.tsx';
import { inventoryFilterFields, stockStatusOf } from './inventoryFilter.ts';
import { LiveSearch } from './LiveSearch.tsx';
import { NoStock } from './NoStock.tsx';
import { useStockGrid } from './stockGrid.ts';
import { useInventoryColumns } from './useInventoryColumns.tsx';
import { useReceiveStock } from './useReceiveStock.tsx';
import { useStockList } from './useStockList.ts';

export default function InventoryOverviewScreen() {
  const { t } = useTexts();
  const grid = useStockGrid();
  const [isLowOnly, setLowOnly] = useState(false);
  const filter = useQueryFilter(
    useMemo(() => inventoryFilterFields(t), [t]),
    grid,
  );
  const { data } = filter.filteredRows ?? grid;
  const shownRows = useMemo(
    () => (isLowOnly ? data?.filter(row => stockStatusOf(row) !== 'ok') : data),
    [data, isLowOnly],
  );
  const list = useStockList({ ...grid, data: shownRows }, [isLowOnly, filter.filteredRows?.narrowedBy]);
  const receiveStock = useReceiveStock();

  return (
    <>
      <InventoryFigures grid={grid} found={list.found} isNarrowed={list.isNarrowed} />
      <ListCard
        title={t('inventoryOverview.title')}
        noun="stockRecords"
        list={list}
        hasSizes
        tools={
          <>
            <LiveSearch label={t('inventoryOverview.searchByProduct')} onSearch={list.searchProduct} />
            <LiveSearch label={t('inventoryOverview.searchByLocation')} onSearch={list.searchLocation} />
            <QueryFilterButton filter={filter} title={t('inventoryOverview.filters')} />
            <Button icon={TriangleAlert} aria-pressed={isLowOnly} onClick={() => setLowOnly(!isLowOnly)}>
              {t('inventoryOverview.lowStockFilter')}
            </Button>
            <QueryFilterChips filter={filter} />
          </>
        }
      >
        <DataTable
          query={list.rows}
          columns={[...useInventoryColumns(), ...receiveStock.columns]}
          keyOf={row => row.key}
          empty={
            list.isNarrowed ? (
              <Empty icon={Warehouse} title={t('inventoryOverview.noInventory')}>
                {t('inventoryOverview.tryAdjusting')}
              </Empty>
            ) : (
              <NoStock />
            )
          }
        />
        {receiveStock.dialog}
      </ListCard>
    </>
  );
}
