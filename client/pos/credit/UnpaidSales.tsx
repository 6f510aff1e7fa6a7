import { CircleCheck, Eye, HandCoins } from 'lucide-react';
import { useEffect } from 'react';
import { useLocation } from 'react-router';
import { useList } from '../../shell/records/lists.ts';
import { useApiQuery } from '../../shell/records/useApiQuery.ts';
import { useMoney } from '../../shell/session/companySettings.ts';
import { useRights } from '../../shell/session/rights.ts';
import { useTexts } from '../../shell/texts/useTexts.ts';
import { Button } from '../../shell/ui/Button.tsx';
import { DataTable } from '../../shell/ui/DataTable.tsx';
import { ListCard } from '../../shell/ui/ListCard.tsx';
import { RowActions } from '../../shell/ui/RowActions.tsx';
import { Badge, Empty } from '../../shell/ui/Signs.tsx';
import { PosSaleViewModal } from '../history/PosSaleViewModal.tsx';
import { useSaleTime } from '../useSaleTime.ts';
import { CreditInvoice } from './CreditInvoice.tsx';
import { CREDIT_ACCOUNTS_PATH, type CreditAccount, type CreditSale, creditClientName } from './debts.ts';
import { storeLastDebtor } from './lastDebtor.ts';
import { SettlementDialog } from './SettlementDialog.tsx';

/** The open dialog: the details of a sale, or the payment of one sale or of all. */
export type CreditDialog = { viewed: number } | { paid: { sale?: CreditSale } };

interface UnpaidSalesProps {
  account: CreditAccount;
  open: CreditDialog | undefined;
  onOpen: (open: CreditDialog | undefined) => void;
}

/** Unpaid sales of a client, the oldest one first. */
export function UnpaidSales({ account, open, onOpen }: UnpaidSalesProps) {
  const { t } = useTexts();
  const money = useMoney();
  const timeOf = useSaleTime();
  const maySettle = useRights('posOrders', { withCashiers: true }).update;
  const { client_id: clientId } = account;
  const close = () => onOpen(undefined);
  const credits = useApiQuery<CreditSale[]>(`${CREDIT_ACCOUNTS_PATH}/open/${clientId}`);
  const { data: sales = [] } = credits;
  const { key } = useLocation();
  const isSettled = credits.data?.length === 0;
  useEffect(() => void storeLastDebtor(key, isSettled ? null : account), [key, account, isSettled]);
  const list = useList<CreditSale>(CREDIT_ACCOUNTS_PATH, {
    parameters: { sortBy: 'sale_date' },
    localRows: { ...credits, narrowedBy: clientId },
  });
  return (
    <ListCard
      title={creditClientName(clientId, account.name, t)}
      noun="openCredits"
      list={list}
      note={`${t('creditAccounts.chosen')} · ${account.phone || account.email || t('creditAccounts.noContactStored')}`}
      action={
        // Sales without a client belong to different customers, who pay them one by one.
        maySettle &&
        clientId > 0 && (
          <Button
            kind="primary"
            icon={HandCoins}
            disabled={sales.length === 0}
            onClick={() => onOpen({ paid: {} })}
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
              <CreditInvoice sale={sale} facts={[timeOf(sale.sale_date), sale.terminal_name]}>
                <Badge tone="warn">{t('creditAccounts.pending')}</Badge>
              </CreditInvoice>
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
                  { icon: Eye, label: t('common.view'), onChoose: () => onOpen({ viewed: sale.sale_id }) },
                  maySettle && {
                    icon: HandCoins,
                    label: t('creditAccounts.pay'),
                    onChoose: () => onOpen({ paid: { sale } }),
                  },
                ]}
              />
            ),
          },
        ]}
        empty={<Empty icon={CircleCheck} title={t('creditAccounts.allPaid')} />}
      />
      {open && 'paid' in open && <SettlementDialog account={account} {...open.paid} onClose={close} />}
      {open && 'viewed' in open && <PosSaleViewModal saleId={open.viewed} onClose={close} />}
    </ListCard>
  );
}
