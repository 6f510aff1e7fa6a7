import { LockKeyhole } from 'lucide-react';
import { useState } from 'react';
import { isOpen, roundMoney } from '../../../server/utils/amounts.ts';
import { noteOfClient, noteOfSale } from '../../../server/utils/settlementNotes.ts';
import { saleScreenAddress } from '../../operations/openSaleScreen.ts';
import { together } from '../../shell/records/lists.ts';
import { useMoney } from '../../shell/session/companySettings.ts';
import { usePermissions } from '../../shell/session/permissions.ts';
import { useTexts } from '../../shell/texts/useTexts.ts';
import { Button } from '../../shell/ui/Button.tsx';
import { AmountField } from '../../shell/ui/Field.tsx';
import { FormDialog } from '../../shell/ui/FormDialog.tsx';
import { Notice } from '../../shell/ui/Signs.tsx';
import { readAmount, writeAmount } from '../../shell/values/amounts.ts';
import { DeadEnd } from '../DeadEnd.tsx';
import type { CreditSale } from './records.ts';
import { balanceOf, type Payment, readStanding, type SettleTarget } from './settlement.ts';
import { TillFields } from './TillFields.tsx';
import { useSettlement } from './useSettlement.ts';
import { useTill } from './useTill.ts';

/** Takes money for what a client owes. A payment whose answer was lost comes before any other. */
export function SettlementDialog({ target: wanted, onClose }: { target: SettleTarget; onClose: () => void }) {
  const { t } = useTexts();
  const { isSending, payment, credits, sales, repeat, pay } = useSettlement(wanted, onClose);
  const { target, total, stored, isLost } = payment;
  const balance = balanceOf(sales);
  const till = useTill(sales);
  const { register, method } = till;

  const [typed, type] = useState<string>();
  const text = typed ?? writeAmount(Math.min(balance, roundMoney(total - stored)));
  const amount = readAmount(text);
  const isTooMuch = amount !== undefined && isOpen(amount - balance);
  const fault =
    amount === undefined ? t('controls.badAmount') : isTooMuch ? t('settlement.tooMuch') : undefined;

  const settle = async () => {
    if (isLost) return repeat();
    if (!register || !method || !amount) return;
    const notes = target.invoice ? noteOfSale(target.invoice) : noteOfClient(target.client);
    await pay(amount, register.terminal_id, { payment_method_id: method.payment_method_id, notes });
    type(undefined);
  };

  const hasRegister = till.registers.length > 0;
  const mayPay = !isLost && (sales.length > 0 || isSending);
  return (
    <FormDialog
      title={t('settlement.title')}
      note={t('settlement.note')}
      submit={t(isSending ? 'settlement.sending' : 'settlement.confirm')}
      record={together(credits, till.reading)}
      isReady={isLost || Boolean(register && method && amount && !fault)}
      isBusy={isSending}
      onSubmit={settle}
      onClose={onClose}
    >
      <Debt target={target} balance={balance} count={sales.length} />
      {!isSending && <Standing payment={payment} balance={balance} />}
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

/** Says that somebody else was quicker, and what is stored of a payment that was not carried out to its end. */
function Standing({ payment, balance }: { payment: Payment; balance: number }) {
  const { t } = useTexts();
  const money = useMoney();
  const { stored, taken, unknown } = readStanding(payment, balance);
  const news = [
    isOpen(taken) &&
      t(balance ? 'settlement.taken' : 'settlement.gone', { taken: money(taken), balance: money(balance) }),
    stored > 0 && t('settlement.stored', { stored: money(stored), total: money(payment.total) }),
    unknown && t('settlement.unknown', { invoice: unknown.invoice, amount: money(unknown.amount) }),
  ].filter(Boolean);
  return news.length > 0 && <Notice tone="warn">{news.join(' ')}</Notice>;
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
