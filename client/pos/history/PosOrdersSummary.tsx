import { roundMoney } from '../../../shared/amounts.ts';
import type { QueryState } from '../../shell/records/lists.ts';
import { useMoney } from '../../shell/session/companySettings.ts';
import { useTexts } from '../../shell/texts/useTexts.ts';
import { Figures } from '../../shell/ui/Figures.tsx';
import { formatQuantity } from '../../shell/values/formatting.ts';
import type { PosSale } from '../sale.ts';
import { isCancelled, MAX_NEWEST_SALES } from './orders.ts';

interface PosOrdersSummaryProps {
  sales: QueryState<PosSale[]>;
  isFiltered: boolean;
}

/** Number and total of the newest sales. Cancelled ones count as sales, but not in the other figures. */
export function PosOrdersSummary({ sales, isFiltered }: PosOrdersSummaryProps) {
  const { t } = useTexts();
  const money = useMoney();
  const valid = sales.data?.filter(sale => !isCancelled(sale));
  const count = (rows: PosSale[] | undefined) => rows && formatQuantity(rows.length);
  const countOf = (status: PosSale['payment_status']) =>
    count(valid?.filter(({ payment_status }) => payment_status === status));
  return (
    <Figures
      hasFailed={sales.error !== null}
      figures={[
        {
          label: t(isFiltered ? 'posOrders.figures.filtered' : 'posOrders.figures.all'),
          value: count(sales.data),
          note: t('posOrders.figures.newest', { count: MAX_NEWEST_SALES }),
        },
        { label: t('posOrders.figures.paid'), value: countOf('PAID') },
        { label: t('posOrders.figures.pending'), value: countOf('PENDING') },
        {
          label: t('posOrders.figures.total'),
          value: valid && money(roundMoney(valid.reduce((sum, { total_amount }) => sum + total_amount, 0))),
        },
      ]}
    />
  );
}
