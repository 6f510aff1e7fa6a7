import { LockKeyhole } from 'lucide-react';
import { useState } from 'react';
import { isOpen, roundMoney } from '../../../server/utils/amounts.ts';
import { noteOfClient, noteOfSale } from '../../../server/utils/settlementNotes.ts';
import { saleScreenAddress } from '../../operations/openSaleScreen.ts';
import { together } from '../../shell/records/lists.ts';
import { useMoney } from '../../shell/session/companySettings.ts';
import { useTexts } from '../../shell/texts/useTexts.ts';
import { Button } from '../../shell/ui/Button.tsx';
import { AmountField } from '../../shell/ui/Field.tsx';
import { FormDialog } from '../../shell/ui/FormDialog.tsx';
import { Notice } from '../../shell/ui/Signs.tsx';
import { readAmount, writeAmount } from '../../shell/values/amounts.ts';
import { DeadEnd } from '../DeadEnd.tsx';
import type { CreditSale } from './records.ts';
import { balanceOf, divide } from './settlement.ts';
import { TillFields } from './TillFields.tsx';
import { useOpenCredits } from './useOpenCredits.ts';
import { type Stop, useSettlement } from './useSettlement.ts';
import { useTill } from './useTill.ts';

/** What a payment on account is for: all that a client owes, or one sale. */
export interface SettleTarget {
  clientId: number;
  client: string;
  sale?: CreditSale;
}

/** Takes money for what a client owes. */
export function SettlementDialog({ target, onClose }: { target: SettleTarget; onClose: () => void }) {
  const { t } = useTexts();
  const { clientId, client, sale } = target;
  const credits = useOpenCredits(clientId);
  const sales = (credits.data ?? []).filter(({ sale_id }) => !sale || sale_id === sale.sale_id);
  const balance = balanceOf(sales);
  const till = useTill(sales);
  const { register, method } = till;
  const { isSending, stop, send } = useSettlement(credits, onClose);
  const isLost = Boolean(stop?.lost.length);

  // Whatever stopped leaves the rest to be paid, until somebody types another amount.
  const [typed, setTyped] = useState<{ text: string; after: Stop | undefined }>();
  const rest = stop ? Math.min(balance, roundMoney(stop.total - stop.stored)) : balance;
  const text = typed && typed.after === stop ? typed.text : writeAmount(rest);
  const amount = readAmount(text);
  const isTooMuch = amount !== undefined && isOpen(roundMoney(amount - balance));
  const fault =
    amount === undefined ? t('controls.badAmount') : isTooMuch ? t('settlement.tooMuch') : undefined;

  const settle = () => {
    if (stop && isLost) return send(stop.lost);
    if (!register || !method || !amount) return;
    const notes = sale ? noteOfSale(sale.invoice_number) : noteOfClient(client);
    const { terminal_id } = register;
    send(divide(amount, sales, { terminal_id, payment_method_id: method.payment_method_id, notes }));
  };

  const hasRegister = till.registers.length > 0;
  const isGone = credits.data !== undefined && sales.length === 0 && !isSending && !isLost;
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
      {isGone && <GoneNotice stored={stop?.stored ?? 0} />}
      {stop && !isGone && <StopNotice stop={stop} />}
      {!isGone && !hasRegister && !isLost && <NoRegister sale={sales[0]} />}
      {!isGone && (hasRegister || isLost) && (
        <>
          <AmountField
            isWhole
            label={t('settlement.amount')}
            note={t('settlement.amountNote')}
            value={text}
            error={isLost ? undefined : fault}
            disabled={isSending || isLost}
            onChange={event => setTyped({ text: event.target.value, after: stop })}
            after={
              <Button
                kind="quiet"
                disabled={isSending || isLost || balance === 0}
                onClick={() => setTyped({ text: writeAmount(balance), after: stop })}
              >
                {t('settlement.all')}
              </Button>
            }
          />
          <TillFields till={till} disabled={isSending || isLost} />
        </>
      )}
    </FormDialog>
  );
}

function Debt({ target, balance, count }: { target: SettleTarget; balance: number; count: number }) {
  const { t } = useTexts();
  const money = useMoney();
  const { client, sale } = target;
  return (
    <dl className="debt whole">
      <dt className="note">{t('creditAccounts.balance')}</dt>
      <dd className="title strong">{money(balance)}</dd>
      <dd className="note">
        {sale
          ? t('settlement.invoice', { invoice: sale.invoice_number })
          : t('settlement.accounts', { count, client })}
      </dd>
    </dl>
  );
}

/** Says what is stored of a payment that was not carried out to its end. */
function StopNotice({ stop: { total, stored, lost, isUnknown } }: { stop: Stop }) {
  const { t } = useTexts();
  const money = useMoney();
  return (
    <div className="whole">
      <Notice tone="warn">
        {isUnknown
          ? t('settlement.unknown', { invoice: lost[0]?.sale.invoice_number })
          : t('settlement.stored', { stored: money(stored), total: money(total) })}
      </Notice>
    </div>
  );
}

/** Says that somebody else was quicker, and what the shop has taken here before. */
function GoneNotice({ stored }: { stored: number }) {
  const { t } = useTexts();
  const money = useMoney();
  return (
    <div className="whole">
      <Notice tone="warn">
        {t('settlement.gone')} {stored > 0 && t('settlement.goneStored', { stored: money(stored) })}
      </Notice>
    </div>
  );
}

/** Leads to where a register is opened: to the terminal of the sale, if there still is one. */
function NoRegister({ sale }: { sale: CreditSale | undefined }) {
  const { t } = useTexts();
  const { terminal_id, terminal_name } = sale ?? {};
  const to = terminal_id
    ? saleScreenAddress({ terminal_id, terminal_name: terminal_name ?? '' })
    : '/pos-terminals';
  return (
    <div className="whole">
      <DeadEnd
        icon={LockKeyhole}
        title={t('settlement.noRegister')}
        way={{ to, text: t('settlement.openRegister') }}
      >
        {t('settlement.noRegisterNote')}
      </DeadEnd>
    </div>
  );
}
