import { ArrowLeftRight, Plus } from 'lucide-react';
import { useState } from 'react';
import { useSettings } from '../shell/companySettings.ts';
import { formatDisplayDateTime } from '../shell/formatting.ts';
import { useList } from '../shell/lists.ts';
import { useRights } from '../shell/rights.ts';
import { useTexts } from '../shell/texts/useTexts.ts';
import { Button } from '../shell/ui/Button.tsx';
import { type Column, DataTable } from '../shell/ui/DataTable.tsx';
import { ListCard } from '../shell/ui/ListCard.tsx';
import { Badge, Empty } from '../shell/ui/Signs.tsx';
import { StockMovementModal } from './StockMovementModal.tsx';

interface Movement {
  movement_id: number;
  quantity: number;
  movement_type: 'IN' | 'OUT';
  reference_type: string;
  description: string | null;
  lot_number: string | null;
  created_at: string;
  product: { name: string } | null;
  location: { name: string } | null;
}

export default function StockMovementsScreen() {
  const { t } = useTexts();
  const { dateFormat, timezone } = useSettings();
  const [isAdding, setAdding] = useState(false);
  const { create } = useRights('stockMovement');
  const list = useList<Movement>('/stockMovements', { parameters: { sortBy: 'movement_id' } });
  const addButton = create && (
    <Button
      kind="primary"
      icon={Plus}
      aria-label={t('stockMovements.addMovement')}
      onClick={() => setAdding(true)}
    >
      <span className="word">{t('stockMovements.addMovement')}</span>
    </Button>
  );
  const columns: Column<Movement>[] = [
    {
      title: t('stockMovements.product'),
      place: 'item-cell',
      cell: ({ product, lot_number, description }) => (
        <>
          <strong>{product?.name}</strong>
          <p className="note">{[lot_number, description].filter(Boolean).join(' · ')}</p>
        </>
      ),
    },
    {
      title: t('stockMovements.movementType'),
      cell: ({ movement_type }) => (
        <Badge tone={movement_type === 'IN' ? 'good' : 'warn'}>
          {t(movement_type === 'IN' ? 'modals.stockMovement.in' : 'modals.stockMovement.out')}
        </Badge>
      ),
    },
    {
      title: t('stockMovements.quantity'),
      isAmount: true,
      place: 'figure',
      cell: ({ quantity, movement_type }) => `${movement_type === 'IN' ? '+' : '−'}${quantity}`,
    },
    { title: t('stockMovements.location'), cell: ({ location }) => location?.name },
    {
      title: t('stockMovements.date'),
      place: 'detail',
      cell: ({ created_at }) => formatDisplayDateTime(created_at, dateFormat, timezone),
    },
  ];
  return (
    <ListCard
      title={t('stockMovements.title')}
      noun={t('stockMovements.noun')}
      list={list}
      action={addButton}
      hasSizes
    >
      <DataTable
        query={list.rows}
        columns={columns}
        keyOf={row => row.movement_id}
        empty={
          <Empty icon={ArrowLeftRight} title={t('stockMovements.noMovements')} action={addButton}>
            {t('stockMovements.emptyNote')}
          </Empty>
        }
      />
      {isAdding && <StockMovementModal onClose={() => setAdding(false)} />}
    </ListCard>
  );
}
