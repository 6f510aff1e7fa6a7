import { LockKeyhole } from 'lucide-react';
import { useState } from 'react';
import { roundMoney } from '../../../shared/amounts.ts';
import { difference } from '../../../shared/money.ts';
import { noteOfClient, noteOfSale } from '../../../shared/settlementNotes.ts';
import { clientLabel } from '../../catalog/clientLabel.ts';
import type { Terminal } from '../../operations/terminalTypes.ts';
import { OutboxNotice } from '../../shell/outbox/OutboxNotice.tsx';
import { useOutboxMutation } from '../../shell/outbox/useOutboxMutation.ts';
import { useChoices } from '../../shell/records/choices.ts';
import { combineQueries } from '../../shell/records/lists.ts';
import { useLoadedState } from '../../shell/records/useLoadedState.ts';
import { useApiSnapshot } from '../../shell/records/useSnapshot.ts';
import { useMoney, useSettings } from '../../shell/session/companySettings.ts';
import { usePermissions } from '../../shell/session/permissions.ts';
import { useTexts } from '../../shell/texts/useTexts.ts';
import { Button } from '../../shell/ui/Button.tsx';
import { FormDialog } from '../../shell/ui/FormDialog.tsx';
import { AmountField } from '../../shell/ui/NumberField.tsx';
import { Notice } from '../../shell/ui/Signs.tsx';
import { writeAmount } from '../../shell/values/amounts.ts';
import { EmptyStateWithLink } from '../EmptyStateWithLink.tsx';
import { isAtOtherTill, readTill } from '../till.ts';
import { CREDIT_ACCOUNTS_PATH, type CreditAccount, type CreditSale, creditClientName } from './debts.ts';
import { useSettlementRegister } from './useSettlementRegister.tsx';

interface SettlementDialogProps {
  account: CreditAccount;
  /** The sale to pay; undefined to pay all unpaid sales. */
  sale?: CreditSale;
  onClose: () => void;
}

/** Payment on account: receives money for one unpaid sale of a client, or for all. */
export function SettlementDialog({ sale, onClose, ...props }: SettlementDialogProps) {
  const { t } = useTexts();
  const money = useMoney();
  const { currency } = useSettings();
  /** The client for whom the dialog was opened. The list may show another one under the same key meanwhile. */
  const [account] = useState(props.account);
  const name = creditClientName(account.client_id, account.name, t);
  const client = clientLabel({ ...account, name });
  const path = `/pos-cash/clients/${account.client_id}/settle`;
  const credits = useApiSnapshot<CreditSale[]>(`${CREDIT_ACCOUNTS_PATH}/open/${account.client_id}`);
  const sales = credits.data?.filter(({ sale_id }) => !sale || sale_id === sale.sale_id);
  const balance = sales && roundMoney(sales.reduce((sum, each) => sum + each.balance, 0));
  /** The debt when the dialog opened. The cashier is told about payments that others have received since. */
  const [owed = 0] = useLoadedState(balance);
  const taken = roundMoney(owed - (balance ?? 0));
  const [amount = 0, setAmount] = useLoadedState(balance);
  const isTooMuch = difference(amount, balance ?? 0, currency) > 0;
  const { reading, hasRegister, register, method, fields } = useSettlementRegister(sales);

  const paying = useOutboxMutation<void>({
    change: () => ({
      method: 'POST',
      path,
      body: {
        sale_id: sale?.sale_id,
        terminal_id: register?.terminal_id,
        payment_method_id: method?.payment_method_id,
        amount,
        /** The server refuses the payment if the debt has changed, so that the cashier sees the new one first. */
        owed_before: balance,
        known_client: { name, created_at: account.created_at },
        notes: sale ? noteOfSale(sale.invoice_number) : noteOfClient(name),
      },
    }),
    title: t('settlement.of', { amount: writeAmount(amount), client }),
    done: t('settlement.done'),
    doneNote: t('settlement.doneNote'),
    failed: t('settlement.failed'),
    snapshot: credits,
    onDone: onClose,
  });
  return (
    <FormDialog
      title={t('settlement.title')}
      note={t('settlement.note')}
      submit={t(paying.isPending ? 'settlement.sending' : 'settlement.confirm')}
      record={combineQueries(credits, reading)}
      isReady={Boolean(register && method && amount && !isTooMuch)}
      saving={paying}
      onSubmit={() => paying.mutate()}
      onClose={onClose}
    >
      {/* An earlier request may be the same payment. Its result has to be known before the cashier pays again. */}
      <OutboxNotice onlyPath={path} hiddenId={paying.sentId} />
      <dl className="tray whole">
        <dt className="note">{t('creditAccounts.balance')}</dt>
        <dd className="title strong">{money(balance)}</dd>
        <dd className="note">
          {sale
            ? t('settlement.invoice', { invoice: sale.invoice_number })
            : t('settlement.accounts', { count: sales?.length ?? 0, client })}
        </dd>
      </dl>
      {(taken > 0 || balance === 0) && (
        <Notice tone="warn">
          {t(`settlement.${balance ? 'taken' : 'gone'}`, { taken: money(taken), balance: money(balance) })}
        </Notice>
      )}
      {balance !== 0 && !hasRegister && <NoRegister sale={sales?.[0]} />}
      {balance !== 0 && hasRegister && (
        <>
          <AmountField
            isWhole
            label={t('settlement.amount')}
            note={t('settlement.amountNote')}
            amount={amount}
            error={isTooMuch ? t('settlement.tooMuch') : undefined}
            onAmount={(amount = Number.NaN) => setAmount(amount)}
            after={
              <Button kind="quiet" onClick={() => setAmount(balance ?? 0)}>
                {t('settlement.all')}
              </Button>
            }
          />
          {fields}
        </>
      )}
    </FormDialog>
  );
}

/**
 * Says that no register is open, with a link to open one: at this till, or else at the terminal of the sale, if the user
 * has access to it.
 */
function NoRegister({ sale }: { sale: CreditSale | undefined }) {
  const { t } = useTexts();
  const mayOpen = usePermissions().hasPermission('posRegisterSessions', 'create');
  const terminals = useChoices<Terminal>('/pos-terminals');
  const findTerminal = (id: unknown) => terminals.data?.find(each => String(each.terminal_id) === String(id));
  const terminal = findTerminal(readTill()) ?? findTerminal(sale?.terminal_id);
  const opensOtherTill = mayOpen && terminal !== undefined && isAtOtherTill(terminal.terminal_id);
  const to = terminal ? `/pos-sale/${terminal.terminal_id}` : '/pos-terminals';
  return (
    <EmptyStateWithLink
      icon={LockKeyhole}
      title="settlement.noRegister"
      link={mayOpen && !terminals.isPending && { to, text: 'settlement.openRegister' }}
    >
      {t('settlement.noRegisterNote')}{' '}
      {opensOtherTill && t('settlement.opensOtherTill', { till: terminal.display_name })}
    </EmptyStateWithLink>
  );
}
