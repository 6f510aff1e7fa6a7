import { Eye, History } from 'lucide-react';
import { useState } from 'react';
import { useList } from '../../shell/records/lists.ts';
import { useMoney } from '../../shell/session/companySettings.ts';
import { useTexts } from '../../shell/texts/useTexts.ts';
import { IconButton } from '../../shell/ui/Button.tsx';
import { RadioGroup } from '../../shell/ui/Choices.tsx';
import { DataTable } from '../../shell/ui/DataTable.tsx';
import { ListCard } from '../../shell/ui/ListCard.tsx';
import { Badge, Empty } from '../../shell/ui/Signs.tsx';
import { PosSaleViewModal } from '../history/PosSaleViewModal.tsx';
import { useSaleTime } from '../useSaleTime.ts';
import { CreditInvoice } from './CreditInvoice.tsx';
import { CREDIT_ACCOUNTS_PATH, type CreditAccount, type CreditSale, creditClientName } from './debts.ts';

const MODES = ['person', 'all'] as const;

/** Sales on credit of the selected client or of all clients, including paid ones. */
export function CreditHistory({ account }: { account: CreditAccount }) {
  const { t } = useTexts();
  const money = useMoney();
  const timeOf = useSaleTime();
  const [mode, setMode] = useState<(typeof MODES)[number]>('person');
  const [viewed, view] = useState<number>();
  const list = useList<CreditSale>(`${CREDIT_ACCOUNTS_PATH}/history`, {
    parameters: { sortBy: 'sale_id', client_id: mode === 'person' ? account.client_id : undefined },
    pageSize: 10,
  });
  // Until the response arrives, the list still has the sales of the previous request.
  const isOfOthers =
    mode === 'person' && list.rows.data?.some(({ client_id }) => (client_id ?? 0) !== account.client_id);
  return (
    <ListCard
      title={t('creditAccounts.historyTitle')}
      noun="credits"
      list={list}
      note={t('creditAccounts.historyNote')}
      tools={
        <RadioGroup
          label={t('creditAccounts.historyTitle')}
          value={mode}
          onChoose={setMode}
          options={MODES.map(value => ({ value, text: t(`creditAccounts.${value}`) }))}
        />
      }
    >
      <DataTable
        query={isOfOthers ? { ...list.rows, data: undefined } : list.rows}
        keyOf={({ sale_id }) => sale_id}
        columns={[
          {
            title: t('creditAccounts.invoice'),
            place: 'item-cell',
            cell: sale => (
              <CreditInvoice
                sale={sale}
                facts={[
                  mode === 'all' && creditClientName(sale.client_id, sale.client_name, t),
                  timeOf(sale.sale_date),
                ]}
              />
            ),
          },
          {
            title: t('posOrders.status'),
            place: 'detail',
            cell: sale => <BalanceBadge sale={sale} />,
          },
          {
            title: t('creditAccounts.total'),
            place: 'figure',
            isAmount: true,
            cell: ({ total_amount }) => money(total_amount),
          },
          {
            title: t('common.actions'),
            place: 'row-actions',
            cell: ({ sale_id }) => (
              <IconButton icon={Eye} label={t('common.view')} onClick={() => view(sale_id)} />
            ),
          },
        ]}
        empty={<Empty icon={History} title={t('creditAccounts.historyEmpty')} />}
      />
      {viewed && <PosSaleViewModal saleId={viewed} onClose={() => view(undefined)} />}
    </ListCard>
  );
}

/** Badge with the unpaid rest of a sale. */
function BalanceBadge({ sale: { balance } }: { sale: CreditSale }) {
  const { t } = useTexts();
  const money = useMoney();
  return balance === 0 ? (
    <Badge tone="good">{t('creditAccounts.settled')}</Badge>
  ) : (
    <Badge tone="warn">{t('creditAccounts.restOf', { amount: money(balance) })}</Badge>
  );
}
