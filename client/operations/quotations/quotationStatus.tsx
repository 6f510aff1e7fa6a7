/*
 * Lists the statuses of a quotation, derives those that a user may pick, and draws a status as a
 * translated badge.
 */
import { useTexts } from '../../shell/texts/useTexts.ts';
import type { Tone } from '../../shell/ui/classes.ts';
import { Badge } from '../../shell/ui/Signs.tsx';
import type { Quotation } from './quotationTypes.ts';

type Status = Quotation['status'];

export const QUOTATION_STATUSES: readonly Status[] = [
  'draft',
  'sent',
  'accepted',
  'converted',
  'rejected',
  'expired',
];

/** Statuses that the user can select. Only the conversion into a sale sets `converted`. */
export const EDITABLE_STATUSES = QUOTATION_STATUSES.filter(status => status !== 'converted');

/**
 * Partial because `draft` has no entry: its lookup gives undefined, so the badge of a draft gets
 * no tone.
 */
const TONES: Partial<Record<Status, Tone>> = {
  sent: 'brand',
  accepted: 'brand',
  rejected: 'bad',
  expired: 'warn',
  converted: 'good',
};

export function QuotationBadge({ status }: { status: Status }) {
  const { t } = useTexts();
  return <Badge tone={TONES[status]}>{t(`quotations.statuses.${status}`)}</Badge>;
}
