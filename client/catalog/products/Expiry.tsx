import { useSettings } from '../../shell/session/companySettings.ts';
import { useTexts } from '../../shell/texts/useTexts.ts';
import { Badge } from '../../shell/ui/Signs.tsx';
import { formatDisplayDate } from '../../shell/values/formatting.ts';
import { type Lot, timeLeft, toneOf } from './expiries.ts';

/** When the next goods of a product expire, and how much that matters today. */
export function Expiry({ lot }: { lot: Lot | undefined }) {
  const { t } = useTexts();
  const { dateFormat } = useSettings();
  if (!lot) return t('products.noDate');
  return (
    <>
      <Badge tone={toneOf(lot)}>{t(`products.expiries.${lot.status}`)}</Badge>
      <p className="small-print">
        {formatDisplayDate(lot.expiration_date, dateFormat)} · {timeLeft(lot.days_until_expiration, t)}
        <br />
        {lot.lot_number ? t('products.lot', { number: lot.lot_number }) : t('products.noLot')}
      </p>
    </>
  );
}
