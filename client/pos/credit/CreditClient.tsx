import { CircleCheck, Eye, HandCoins } from 'lucide-react';
import { useList } from '../../shell/records/lists.ts';
import { useMoney } from '../../shell/session/companySettings.ts';
import { useRights } from '../../shell/session/rights.ts';
import { useTexts } from '../../shell/texts/useTexts.ts';
import { Button } from '../../shell/ui/Button.tsx';
import { DataTable } from '../../shell/ui/DataTable.tsx';
import { ListCard } from '../../shell/ui/ListCard.tsx';
import { RowActions } from '../../shell/ui/RowActions.tsx';
import { Badge, Empty } from '../../shell/ui/Signs.tsx';
import { useSaleTime } from '../useSaleTime.ts';
import { CreditPayments } from './CreditPayments.tsx';
import { ACCOUNTS, type CreditAccount, type CreditSale, creditClientName } from './records.ts';
import type { SettleTarget } from './SettlementDialog.tsx';
import { useOpenCredits } from './useOpenCredits.ts';

interface CreditClientProps {
  account: CreditAccount;
  onView: (saleId: number) => void;
  onSettle: (target: SettleTarget) => void;
}

/** What a client has not paid yet, the oldest sale first. */
export function CreditClient({ account, onView, onSettle }: CreditClientProps) {
  const { t } = useTexts();
  const money = useMoney();
  const timeOf = useSaleTime();
  const maySettle = useRights('posOrders', { withCashiers: true }).update;
  const { client_id: clientId } = account;
  const client = creditClientName(clientId, account.name, t);
  const credits = useOpenCredits(clientId);
  const { data: sales = [] } = credits;
  const list = useList<CreditSale>(ACCOUNTS, {
    parameters: { sortBy: 'sale_date' },
    among: { ...credits, narrowedBy: clientId },
  });
  return (
    <ListCard
      title={client}
      noun="openCredits"
      list={list}
      tools={
        <p className="note">
          {t('creditAccounts.chosen')} ·{' '}
          {account.phone || account.email || t('creditAccounts.noContactStored')}
        </p>
      }
      action={
        maySettle && (
          <Button
            kind="primary"
            icon={HandCoins}
            disabled={sales.length === 0}
            onClick={() => onSettle({ clientId, client, sales })}
          >
            {t('creditAccounts.pay')}
          </Button>
        )
      }
    >
      <DataTable
        query={list.rows}
        keyOf={({ sale_id }) => sale_id}
        columns={[
          {
            title: t('creditAccounts.invoice'),
            place: 'item-cell',
            cell: sale => (
              <>
                <strong>{sale.invoice_number}</strong>{' '}
                <Badge tone="warn">{t('creditAccounts.pending')}</Badge>
                <p className="note">
                  {[timeOf(sale.sale_date), sale.terminal_name].filter(Boolean).join(' · ')}
                </p>
                <CreditPayments sale={sale} />
              </>
            ),
          },
          {
            title: t('creditAccounts.rest'),
            place: 'figure',
            isAmount: true,
            cell: ({ balance }) => <strong>{money(balance)}</strong>,
          },
          {
            title: t('common.actions'),
            place: 'row-actions',
            cell: sale => (
              <RowActions
                actions={[
                  { icon: Eye, label: t('common.view'), onChoose: () => onView(sale.sale_id) },
                  maySettle && {
                    icon: HandCoins,
                    label: t('creditAccounts.pay'),
                    onChoose: () =>
                      onSettle({ clientId, client, sales: [sale], invoice: sale.invoice_number }),
                  },
                ]}
              />
            ),
          },
        ]}
        empty={<Empty icon={CircleCheck} title={t('creditAccounts.allPaid')} />}
      />
    </ListCard>
  );
}
