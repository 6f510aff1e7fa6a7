import { LockKeyhole } from 'lucide-react';
import { useState } from 'react';
import { roundMoney } from '../../../shared/amounts.ts';
import { difference } from '../../../shared/money.ts';
import { noteOfClient, noteOfSale } from '../../../shared/settlementNotes.ts';
import { OutboxNotice } from '../../shell/outbox/OutboxNotice.tsx';
import { useOutboxMutation } from '../../shell/outbox/useOutboxMutation.ts';
import { combineQueries, type QueryState } from '../../shell/records/lists.ts';
import { useMoney, useSettings } from '../../shell/session/companySettings.ts';
import { usePermissions } from '../../shell/session/permissions.ts';
import { useTexts } from '../../shell/texts/useTexts.ts';
import { Button } from '../../shell/ui/Button.tsx';
import { FormDialog } from '../../shell/ui/FormDialog.tsx';
import { AmountField } from '../../shell/ui/NumberField.tsx';
import { Notice } from '../../shell/ui/Signs.tsx';
import { writeAmount } from '../../shell/values/amounts.ts';
import { EmptyStateWithLink } from '../EmptyStateWithLink.tsx';
import type { CreditSale } from './debts.ts';
import { useSettlementRegister } from './useSettlementRegister.tsx';

interface SettlementDialogProps {
  clientId: number;
  client: string;
  /** All unpaid sales of the client. */
  credits: QueryState<CreditSale[]>;
  /** Invoice number of the sale to pay; undefined to pay all unpaid sales. */
  invoice?: string;
  onClose: () => void;
}

/** Payment on account: receives money for one unpaid sale of a client, or for all. */
export function SettlementDialog(props: SettlementDialogProps) {
  const { clientId, client, credits, invoice, onClose } = props;
  const { t } = useTexts();
  const money = useMoney();
  const path = `/pos-cash/clients/${clientId}/settle`;
  const { currency } = useSettings();
  const sales = credits.data?.filter(sale => !invoice || sale.invoice_number === invoice) ?? [];
  const balance = roundMoney(sales.reduce((sum, sale) => sum + sale.balance, 0));
  // The debt when the dialog opened. Payments received elsewhere since are shown to the cashier.
  const [owed] = useState(balance);
  const taken = roundMoney(owed - balance);
  const { reading, hasRegister, register, method, fields } = useSettlementRegister(sales);

  /** Undefined until an amount is typed: the payment is then for the whole present debt. */
  const [typed, type] = useState<number>();
  const amount = typed ?? balance;
  const isTooMuch = difference(amount, balance, currency) > 0;

  const paying = useOutboxMutation<void>({
    change: () => ({
      method: 'POST',
      path,
      body: {
        sale_id: invoice && sales[0]?.sale_id,
        terminal_id: register?.terminal_id,
        payment_method_id: method?.payment_method_id,
        amount,
        /** The server refuses the payment if the debt has changed, so that the cashier sees the new one first. */
        owed_before: balance,
        notes: invoice ? noteOfSale(invoice) : noteOfClient(client),
      },
    }),
    title: t('settlement.of', { amount: writeAmount(amount), client }),
    done: t('settlement.done'),
    doneNote: t('settlement.doneNote'),
    failed: t('settlement.failed'),
    onDone: onClose,
  });
  const isSending = paying.isPending;
  const mayPay = sales.length > 0 || isSending;
  return (
    <FormDialog
      title={t('settlement.title')}
      note={t('settlement.note')}
      submit={t(isSending ? 'settlement.sending' : 'settlement.confirm')}
      record={combineQueries(credits, reading)}
      isReady={Boolean(register && method && amount && !isTooMuch)}
      saving={paying}
      onSubmit={() => paying.mutate()}
      onClose={onClose}
    >
      {/* An earlier request may be the same payment. Its result has to be known before the cashier pays again. */}
      <OutboxNotice about={path} except={paying.sentId} />
      <dl className="tray whole">
        <dt className="note">{t('creditAccounts.balance')}</dt>
        <dd className="title strong">{money(balance)}</dd>
        <dd className="note">
          {invoice
            ? t('settlement.invoice', { invoice })
            : t('settlement.accounts', { count: sales.length, client })}
        </dd>
      </dl>
      {!isSending && taken > 0 && (
        <Notice tone="warn">
          {t(`settlement.${balance ? 'taken' : 'gone'}`, { taken: money(taken), balance: money(balance) })}
        </Notice>
      )}
      {mayPay && !hasRegister && <NoRegister sale={sales[0]} />}
      {mayPay && hasRegister && (
        <>
          <AmountField
            isWhole
            label={t('settlement.amount')}
            note={t('settlement.amountNote')}
            amount={amount}
            error={isTooMuch ? t('settlement.tooMuch') : undefined}
            disabled={isSending}
            onAmount={(amount = Number.NaN) => type(amount)}
            after={
              <Button kind="quiet" disabled={isSending} onClick={() => type(undefined)}>
                {t('settlement.all')}
              </Button>
            }
          />
          <fieldset className="boxless" disabled={isSending}>
            {fields}
          </fieldset>
        </>
      )}
    </FormDialog>
  );
}

/** Says that no register is open, with a link to open one: at the terminal of the sale, or else at any terminal. */
function NoRegister({ sale }: { sale: CreditSale | undefined }) {
  const mayOpen = usePermissions().hasPermission('posRegisterSessions', 'create');
  const to = sale?.terminal_id ? `/pos-sale/${sale.terminal_id}` : '/pos-terminals';
  return (
    <EmptyStateWithLink
      icon={LockKeyhole}
      title="settlement.noRegister"
      note="settlement.noRegisterNote"
      link={mayOpen && { to, text: 'settlement.openRegister' }}
    />
  );
}
