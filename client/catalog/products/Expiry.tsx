import { useDate } from '../../shell/session/companySettings.ts';
import { useTexts } from '../../shell/texts/useTexts.ts';
import { Badge } from '../../shell/ui/Signs.tsx';
import { formatDaysLeft, type Lot, toneOf } from './expiries.ts';

/** Expiry date of a product's next lot, with a badge for its urgency. */
export function Expiry({ lot }: { lot: Lot | undefined }) {
  const { t } = useTexts();
  const formatDate = useDate();
  if (!lot) return t('products.noDate');
  return (
    <>
      <Badge tone={toneOf(lot)}>{t(`products.expiries.${lot.status}`)}</Badge>
      <p className="expiry small-print">
        {formatDate(lot.expiration_date)} · {formatDaysLeft(lot.days_until_expiration, t)}
        <br />
        {lot.lot_number ? t('products.lot', { number: lot.lot_number }) : t('products.noLot')}
      </p>
    </>
  );
}
