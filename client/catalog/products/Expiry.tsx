import { useDate } from '../../shell/session/companySettings.ts';
import { useTexts } from '../../shell/texts/useTexts.ts';
import { Badge } from '../../shell/ui/Signs.tsx';
import { type Lot, timeLeft, toneOf } from './expiries.ts';

/** When the next goods of a product expire, and how much that matters today. */
export function Expiry({ lot }: { lot: Lot | undefined }) {
  const { t } = useTexts();
  const writeDate = useDate();
  if (!lot) return t('products.noDate');
  return (
    <>
      <Badge tone={toneOf(lot)}>{t(`products.expiries.${lot.status}`)}</Badge>
      <p className="expiry small-print">
        {writeDate(lot.expiration_date)} · {timeLeft(lot.days_until_expiration, t)}
        <br />
        {lot.lot_number ? t('products.lot', { number: lot.lot_number }) : t('products.noLot')}
      </p>
    </>
  );
}
