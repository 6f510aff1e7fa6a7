import { useTexts } from '../../shell/texts/useTexts.ts';
import type { Tone } from '../../shell/ui/classes.ts';
import { Badge } from '../../shell/ui/Signs.tsx';
import type { Quotation } from '../records.ts';

type Status = Quotation['status'];

/** What people say of an offer. It becomes a converted one by its sale alone. */
export const EDITABLE_QUOTATION_STATUSES = ['draft', 'sent', 'accepted', 'rejected', 'expired'] as const;

export const QUOTATION_STATUS_FILTERS = [
  'draft',
  'sent',
  'accepted',
  'converted',
  'rejected',
  'expired',
] as const satisfies readonly Status[];

const TONES: Partial<Record<Status, Tone>> = {
  sent: 'brand',
  accepted: 'brand',
  rejected: 'bad',
  expired: 'warn',
  converted: 'good',
};

export function QuotationBadge({ status }: { status: Status }) {
  const { t } = useTexts();
  const tone = TONES[status];
  return <Badge {...(tone && { tone })}>{t(`quotations.statuses.${status}`)}</Badge>;
}
