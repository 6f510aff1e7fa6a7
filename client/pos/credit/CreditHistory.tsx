import { Eye, History } from 'lucide-react';
import { useState } from 'react';
import { useList } from '../../shell/records/lists.ts';
import { useMoney } from '../../shell/session/companySettings.ts';
import { useTexts } from '../../shell/texts/useTexts.ts';
import { Choice } from '../../shell/ui/Choices.tsx';
import { DataTable } from '../../shell/ui/DataTable.tsx';
import { ListCard } from '../../shell/ui/ListCard.tsx';
import { RowActions } from '../../shell/ui/RowActions.tsx';
import { Badge, Empty } from '../../shell/ui/Signs.tsx';
import { StatusBadge } from '../history/SaleBadges.tsx';
import { useSaleTime } from '../useSaleTime.ts';
import { CreditPayments } from './CreditPayments.tsx';
import { type CreditAccount, type CreditSale, creditClientName, HISTORY } from './records.ts';

interface CreditHistoryProps {
  account: CreditAccount;
  onView: (saleId: number) => void;
}

/** What the chosen client has bought and paid, or what all clients have. */
export function CreditHistory({ account, onView }: CreditHistoryProps) {
  const { t } = useTexts();
  const money = useMoney();
  const timeOf = useSaleTime();
  const [mode, setMode] = useState<'person' | 'all'>('person');
  const list = useList<CreditSale>(HISTORY, {
    parameters: { sortBy: 'sale_id', client_id: mode === 'person' ? account.client_id : undefined },
    pageSize: 10,
  });
  // Until the answer is there, the list still holds what was asked before.
  const isOfOthers =
    mode === 'person' && list.rows.data?.some(({ client_id }) => client_id !== account.client_id);
  return (
    <ListCard
      title={t('creditAccounts.historyTitle')}
      noun="credits"
      list={list}
      tools={
        <>
          <p className="note">{t('creditAccounts.historyNote')}</p>
          <Choice
            label={t('creditAccounts.historyTitle')}
            value={mode}
            onChoose={setMode}
            options={[
              { value: 'person', text: t('creditAccounts.person') },
              { value: 'all', text: t('creditAccounts.all') },
            ]}
          />
        </>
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
              <>
                <strong>{sale.invoice_number}</strong>
                <p className="note">
                  {mode === 'all' && `${creditClientName(sale.client_id, sale.client_name, t)} · `}
                  {timeOf(sale.sale_date)}
                </p>
                <CreditPayments sale={sale} />
              </>
            ),
          },
          {
            title: t('posOrders.status'),
            place: 'detail',
            cell: sale => <Standing sale={sale} />,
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
              <RowActions
                actions={[{ icon: Eye, label: t('common.view'), onChoose: () => onView(sale_id) }]}
              />
            ),
          },
        ]}
        empty={<Empty icon={History} title={t('creditAccounts.historyEmpty')} />}
      />
    </ListCard>
  );
}

/** What is left to pay of a sale. */
function Standing({ sale: { status, balance } }: { sale: CreditSale }) {
  const { t } = useTexts();
  const money = useMoney();
  if (status === 'CANCELLED') return <StatusBadge status={status} />;
  return balance === 0 ? (
    <Badge tone="good">{t('creditAccounts.settled')}</Badge>
  ) : (
    <Badge tone="warn">{t('creditAccounts.restOf', { amount: money(balance) })}</Badge>
  );
}
