/*
 * Condenses the quotations it is given into four figures: how many are listed, accepted and
 * converted, and what they are worth together. It makes no request of its own and takes rows and
 * error from the query of the list.
 */
import type { QueryState } from '../../shell/records/lists.ts';
import { useMoney } from '../../shell/session/companySettings.ts';
import { useTexts } from '../../shell/texts/useTexts.ts';
import { type Figure, Figures } from '../../shell/ui/Figures.tsx';
import type { ListedQuotation } from './quotationTypes.ts';

/** Totals of the quotations on the current page. */
export function QuotationFigures({ quotations }: { quotations: QueryState<ListedQuotation[]> }) {
  const { t } = useTexts();
  const money = useMoney();
  const { data, error } = quotations;
  // Gives undefined instead of 0 while there are no rows to count, so that a missing answer
  // differs from a real zero.
  const countOf = (status: ListedQuotation['status']) => data?.filter(row => row.status === status).length;
  const figure = (name: 'listed' | 'accepted' | 'converted' | 'worth', value: Figure['value']) => ({
    label: t(`quotations.figures.${name}`),
    value,
    note: t('quotations.figures.note'),
  });
  // Adds up rows of every status. An empty page is worth 0, but missing data stays undefined.
  const worth = data && money(data.reduce((sum, { total_amount }) => sum + total_amount, 0));
  return (
    <Figures
      hasFailed={error !== null}
      figures={[
        figure('listed', data?.length),
        figure('accepted', countOf('accepted')),
        figure('converted', countOf('converted')),
        figure('worth', worth),
      ]}
    />
  );
}
