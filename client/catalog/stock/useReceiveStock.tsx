import { PackagePlus } from 'lucide-react';
import { useState } from 'react';
import { usePermissions } from '../../shell/session/permissions.ts';
import { useTexts } from '../../shell/texts/useTexts.ts';
import { IconButton } from '../../shell/ui/Button.tsx';
import type { Column } from '../../shell/ui/DataTable.tsx';
import { StockMovementModal } from '../movements/StockMovementModal.tsx';
import type { StockRow } from './stockGrid.ts';

const PURCHASE = { reference_type: 'ORDER_PURCHASE', movement_type: 'IN' } as const;

/** Table column with a button that records incoming goods for the row, and the dialog that it opens. */
export function useReceiveStock() {
  const { t } = useTexts();
  const { hasPermission } = usePermissions();
  const [{ product_id, location_id } = {}, setOpenRow] = useState<Partial<StockRow>>();
  const column: Column<StockRow> = {
    title: t('common.actions'),
    place: 'row-actions',
    cell: row => (
      <IconButton
        icon={PackagePlus}
        label={t('inventoryOverview.addStock')}
        onClick={() => setOpenRow(row)}
      />
    ),
  };
  return {
    columns: hasPermission('stockMovement', 'create') ? [column] : [],
    dialog: product_id && location_id && (
      <StockMovementModal
        prefillData={{ ...PURCHASE, product_id, location_id }}
        onClose={() => setOpenRow(undefined)}
      />
    ),
  };
}
