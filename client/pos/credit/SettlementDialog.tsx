import { LockKeyhole } from 'lucide-react';
import { useState } from 'react';
import { roundMoney } from '../../../shared/amounts.ts';
import { difference } from '../../../shared/money.ts';
import { noteOfClient, noteOfSale } from '../../../shared/settlementNotes.ts';
import { saleScreenAddress } from '../../operations/openSaleScreen.ts';
import { useChange } from '../../shell/records/changes.ts';
import { together } from '../../shell/records/lists.ts';
import { SentRequests } from '../../shell/sending/SentRequests.tsx';
import { useMoney, useSettings } from '../../shell/session/companySettings.ts';
import { usePermissions } from '../../shell/session/permissions.ts';
import { useTexts } from '../../shell/texts/useTexts.ts';
import { Button } from '../../shell/ui/Button.tsx';
import { AmountField } from '../../shell/ui/Field.tsx';
import { FormDialog } from '../../shell/ui/FormDialog.tsx';
import { Notice } from '../../shell/ui/Signs.tsx';
import { readAmount, writeAmount } from '../../shell/values/amounts.ts';
import { DeadEnd } from '../DeadEnd.tsx';
import type { CreditSale } from './records.ts';
import { TillFields } from './TillFields.tsx';
import { useOpenCredits } from './useOpenCredits.ts';
import { useTill } from './useTill.ts';

/** What a payment on account is for. */
export interface SettleTarget {
  clientId: number;
  client: string;
  /** As they were when somebody began to pay. */
  sales: readonly CreditSale[];
  /** The only sale that is paid; none when the payment is for all that the client owes. */
  invoice?: string;
}

const balanceOf = (sales: readonly CreditSale[]) =>
  roundMoney(sales.reduce((sum, { balance }) => sum + balance, 0));

/** Takes money for what a client owes. */
export function SettlementDialog({ target, onClose }: { target: SettleTarget; onClose: () => void }) {
  const { clientId, client, invoice } = target;
  const { t } = useTexts();
  const path = `/pos-cash/clients/${clientId}/settle`;
  const { currency } = useSettings();
  const credits = useOpenCredits(clientId);
  const sales = credits.data?.filter(sale => !invoice || sale.invoice_number === invoice) ?? [];
  const balance = balanceOf(sales);
  const till = useTill(sales);
  const { register, method } = till;

  const [typed, type] = useState<string>();
  const text = typed ?? writeAmount(balance);
  const amount = readAmount(text);
  const isTooMuch = amount !== undefined && difference(amount, balance, currency) > 0;
  const fault =
    amount === undefined ? t('controls.badAmount') : isTooMuch ? t('settlement.tooMuch') : undefined;

  const paying = useChange<void>({
    change: () => ({
      method: 'POST',
      path,
      body: {
        sale_id: invoice && sales[0]?.sale_id,
        terminal_id: register?.terminal_id,
        payment_method_id: method?.payment_method_id,
        amount,
        /** Nothing is booked for a debt that has changed, before somebody has seen what is owed by then. */
        owed_before: balance,
        notes: invoice ? noteOfSale(invoice) : noteOfClient(client),
      },
    }),
    title: t('settlement.of', { amount: text, client }),
    done: t('settlement.done'),
    doneNote: t('settlement.doneNote'),
    failed: t('settlement.failed'),
    onDone: onClose,
  });
  const isSending = paying.isPending;
  const hasRegister = till.registers.length > 0;
  const mayPay = sales.length > 0 || isSending;
  return (
    <FormDialog
      title={t('settlement.title')}
      note={t('settlement.note')}
      submit={t(isSending ? 'settlement.sending' : 'settlement.confirm')}
      record={together(credits, till.reading)}
      isReady={Boolean(register && method && amount && !fault)}
      saving={paying}
      onSubmit={() => paying.mutate()}
      onClose={onClose}
    >
      {/* What was booked before may be the same payment, and may have to be sent again. */}
      <SentRequests about={path} except={paying.sentId} />
      <Debt target={target} balance={balance} count={sales.length} />
      {!isSending && <Taken amount={roundMoney(balanceOf(target.sales) - balance)} left={balance} />}
      {mayPay && !hasRegister && <NoRegister sale={sales[0]} />}
      {mayPay && hasRegister && (
        <>
          <AmountField
            isWhole
            label={t('settlement.amount')}
            note={t('settlement.amountNote')}
            value={text}
            error={fault}
            disabled={isSending}
            onChange={event => type(event.target.value)}
            after={
              <Button kind="quiet" disabled={isSending} onClick={() => type(writeAmount(balance))}>
                {t('settlement.all')}
              </Button>
            }
          />
          <TillFields till={till} disabled={isSending} />
        </>
      )}
    </FormDialog>
  );
}

function Debt({ target, balance, count }: { target: SettleTarget; balance: number; count: number }) {
  const { t } = useTexts();
  const money = useMoney();
  const { client, invoice } = target;
  return (
    <dl className="debt whole">
      <dt className="note">{t('creditAccounts.balance')}</dt>
      <dd className="title strong">{money(balance)}</dd>
      <dd className="note">
        {invoice ? t('settlement.invoice', { invoice }) : t('settlement.accounts', { count, client })}
      </dd>
    </dl>
  );
}

/** Says that somebody else was quicker. */
function Taken({ amount, left }: { amount: number; left: number }) {
  const { t } = useTexts();
  const money = useMoney();
  if (amount <= 0) return null;
  const values = { taken: money(amount), balance: money(left) };
  return <Notice tone="warn">{t(left ? 'settlement.taken' : 'settlement.gone', values)}</Notice>;
}

/** Leads to where a register is opened: to the terminal of the sale, if there still is one. */
function NoRegister({ sale }: { sale: CreditSale | undefined }) {
  const { t } = useTexts();
  const mayOpen = usePermissions().hasPermission('posRegisterSessions', 'create');
  const { terminal_id, terminal_name } = sale ?? {};
  const to = terminal_id
    ? saleScreenAddress({ terminal_id, terminal_name: terminal_name ?? '' })
    : '/pos-terminals';
  return (
    <DeadEnd
      icon={LockKeyhole}
      title={t('settlement.noRegister')}
      way={mayOpen && { to, text: t('settlement.openRegister') }}
    >
      {t('settlement.noRegisterNote')}
    </DeadEnd>
  );
}
