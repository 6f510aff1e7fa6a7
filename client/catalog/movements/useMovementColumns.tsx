import { useDate, useDateTime } from '../../shell/session/companySettings.ts';
import { useTexts } from '../../shell/texts/useTexts.ts';
import { classes } from '../../shell/ui/classes.ts';
import type { Column } from '../../shell/ui/DataTable.tsx';
import { Badge } from '../../shell/ui/Signs.tsx';
import { formatMovementQuantity, type Movement, referenceTypeLabel } from './movements.ts';

const toneOf = ({ movement_type }: Movement) => (movement_type === 'IN' ? 'good' : 'bad');

export function useMovementColumns(): Column<Movement>[] {
  const { t } = useTexts();
  const formatDate = useDate();
  const formatTime = useDateTime();
  return [
    {
      title: t('stockMovements.date'),
      place: 'detail',
      text: 'code',
      cell: row => formatTime(row.created_at),
    },
    {
      title: t('stockMovements.product'),
      place: 'item-cell',
      cell: ({ product }) => (
        <>
          <strong>{product?.name}</strong>
          {product?.sku && (
            <p className="note">
              {t('products.sku')}: {product.sku}
            </p>
          )}
        </>
      ),
    },
    { title: t('stockMovements.location'), text: 'name', cell: ({ location }) => location?.name },
    {
      title: t('stockMovements.movementType'),
      cell: movement => (
        <Badge tone={toneOf(movement)}>
          {t(movement.movement_type === 'IN' ? 'stockMovements.in' : 'stockMovements.out')}
        </Badge>
      ),
    },
    { title: t('stockMovements.reference'), cell: movement => referenceTypeLabel(movement, t) },
    { title: t('stockMovements.lot'), isSpare: true, text: 'code', cell: row => row.lot_number || '-' },
    {
      title: t('stockMovements.expiry'),
      isSpare: true,
      text: 'code',
      cell: ({ expiration_date }) => (expiration_date ? formatDate(expiration_date) : '-'),
    },
    {
      title: t('stockMovements.notes'),
      isSpare: true,
      isCut: true,
      cell: ({ description }) => <span className="two-lines">{description || '-'}</span>,
    },
    {
      title: t('stockMovements.quantity'),
      isAmount: true,
      place: 'figure',
      cell: movement => (
        <span className={classes('toned', toneOf(movement))}>{formatMovementQuantity(movement)}</span>
      ),
    },
  ];
}
