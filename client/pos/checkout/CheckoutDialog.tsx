import { useQuery } from '@tanstack/react-query';
import { ArrowLeft, HandCoins, Plus, Receipt, Trash2 } from 'lucide-react';
import { useState } from 'react';
import { roundMoney } from '../../server/utils/amounts.ts';
import { ContactModal } from '../catalog/ContactModal.tsx';
import { readAmount, writeAmount } from '../shell/amounts.ts';
import { request } from '../shell/api.ts';
import { useSettings } from '../shell/companySettings.ts';
import { formatMoney } from '../shell/formatting.ts';
import { useTexts } from '../shell/texts/useTexts.ts';
import { Button, IconButton } from '../shell/ui/Button.tsx';
import { Choice } from '../shell/ui/Choices.tsx';
import { Dialog } from '../shell/ui/Dialog.tsx';
import { AmountField, SelectField } from '../shell/ui/Field.tsx';
import { Notice } from '../shell/ui/Signs.tsx';
import { newId } from './newId.ts';
import { type Payment, type PaymentRow, quickAmounts, readRows, sumOf, withoutChange } from './payments.ts';
import type { SessionMethod } from './register.ts';

interface CheckoutDialogProps {
  total: number;
  methods: readonly SessionMethod[];
  maySellOnCredit: boolean;
  clientId: string;
  onChooseClient: (clientId: string) => void;
  onCharge: (payments: Payment[]) => void;
  onCredit: () => void;
  onClose: () => void;
}

/** From the choice to the money, or to the customer's account. */
export function CheckoutDialog(props: CheckoutDialogProps) {
  const { total, maySellOnCredit, onClose } = props;
  const { t } = useTexts();
  const { currency } = useSettings();
  const [step, setStep] = useState<'choice' | 'pay' | 'credit'>('choice');
  const money = (amount: number) => formatMoney(amount, currency);
  const back = () => setStep('choice');
  return (
    <Dialog title={t('checkout.title')} isOpen onClose={onClose}>
      <div className="checkout">
        {step === 'choice' && (
          <>
            <dl className="tally">
              <div>
                <dt>{t('checkout.total')}</dt>
                <dd>{money(total)}</dd>
              </div>
            </dl>
            <div className="step choice-step">
              <Button className="way" icon={Receipt} onClick={() => setStep('pay')}>
                {t('checkout.charge')} <span className="money">{money(total)}</span>
              </Button>
              <Button
                className="way"
                icon={HandCoins}
                disabled={!maySellOnCredit}
                onClick={() => setStep('credit')}
              >
                {t('checkout.credit')} <span className="money">{money(total)}</span>
              </Button>
            </div>
          </>
        )}
        {step === 'pay' && <PayStep {...props} money={money} onBack={back} />}
        {step === 'credit' && <CreditStep {...props} money={money} onBack={back} />}
      </div>
    </Dialog>
  );
}

type StepProps = CheckoutDialogProps & { money: (amount: number) => string; onBack: () => void };

function PayStep({ total, methods, money, onBack, onCharge }: StepProps) {
  const { t } = useTexts();
  const first = methods.find(method => method.payment_method_type === 'CASH') ?? methods[0];
  const methodId = first?.payment_method_id ?? 0;
  const [chosen, choose] = useState(methodId);
  const [received, receive] = useState('');
  const [rows, setRows] = useState<PaymentRow[]>();
  const newRow = (): PaymentRow => ({ id: newId(), payment_method_id: methodId, amount: '' });

  const given = received ? readAmount(received) : total;
  const paid = rows ? readRows(rows) : [{ payment_method_id: chosen, amount: total }];
  const sum = paid ? sumOf(paid) : 0;
  const missing = Math.max(0, roundMoney(total - sum));
  const change = Math.max(0, roundMoney(rows ? sum - total : (given ?? 0) - total));
  const kept = paid && withoutChange(paid, total, methods);
  const isPayable = methods.length > 0 && kept !== undefined && missing <= 0.01 && total > 0;

  return (
    <div className="step">
      <div className="line">
        <IconButton icon={ArrowLeft} label={t('checkout.back')} onClick={onBack} />
        <Choice
          label={t('checkout.title')}
          value={rows ? 'divided' : 'single'}
          onChoose={way => setRows(way === 'divided' ? [newRow(), newRow()] : undefined)}
          options={[
            { value: 'single', text: t('checkout.single') },
            { value: 'divided', text: t('checkout.divided') },
          ]}
        />
      </div>
      <dl className="tally">
        <div>
          <dt>{t('checkout.total')}</dt>
          <dd>{money(total)}</dd>
        </div>
        <div className={missing > 0 ? 'warn' : 'good'}>
          <dt>{t('checkout.missing')}</dt>
          <dd>{money(missing)}</dd>
        </div>
        <div>
          <dt>{t('checkout.change')}</dt>
          <dd>{money(change)}</dd>
        </div>
      </dl>
      {methods.length === 0 && <Notice tone="warn">{t('checkout.noMethods')}</Notice>}
      {rows ? (
        <DividedPayment rows={rows} methods={methods} missing={missing} onChange={setRows} newRow={newRow} />
      ) : (
        <>
          <div className="methods" role="radiogroup" aria-label={t('checkout.method')}>
            {methods.map(({ payment_method_id, payment_method_name }) => (
              <label key={payment_method_id}>
                <input
                  type="radio"
                  name="method"
                  checked={payment_method_id === chosen}
                  onChange={() => choose(payment_method_id)}
                />
                {payment_method_name}
              </label>
            ))}
          </div>
          <AmountField
            label={t('checkout.received')}
            placeholder={writeAmount(total)}
            value={received}
            error={given === undefined ? t('controls.badAmount') : undefined}
            onChange={event => receive(event.target.value)}
          />
          <div className="quick">
            {quickAmounts(total).map((amount, index) => (
              <Button key={amount} onClick={() => receive(writeAmount(amount))}>
                {index === 0 ? t('checkout.exact', { amount: money(amount) }) : money(amount)}
              </Button>
            ))}
          </div>
        </>
      )}
      {rows && paid === undefined && <Notice tone="bad">{t('controls.badAmount')}</Notice>}
      {paid && kept === undefined && <Notice tone="bad">{t('checkout.tooMuch')}</Notice>}
      <Button kind="primary" disabled={!isPayable} onClick={() => kept && onCharge(kept)}>
        {t('checkout.charge')} {money(total)}
      </Button>
    </div>
  );
}

interface DividedPaymentProps {
  rows: PaymentRow[];
  methods: readonly SessionMethod[];
  missing: number;
  onChange: (rows: PaymentRow[]) => void;
  newRow: () => PaymentRow;
}

function DividedPayment({ rows, methods, missing, onChange, newRow }: DividedPaymentProps) {
  const { t } = useTexts();
  const change = (id: string, values: Partial<PaymentRow>) =>
    onChange(rows.map(row => (row.id === id ? { ...row, ...values } : row)));
  return (
    <>
      {rows.map(({ id, payment_method_id, amount }, index) => (
        <div key={id} className="line">
          <SelectField
            label={`#${index + 1} ${t('checkout.method')}`}
            value={payment_method_id}
            onChange={event => change(id, { payment_method_id: Number(event.target.value) })}
          >
            {methods.map(method => (
              <option key={method.payment_method_id} value={method.payment_method_id}>
                {method.payment_method_name}
              </option>
            ))}
          </SelectField>
          <AmountField
            label={t('checkout.amount')}
            value={amount}
            placeholder={writeAmount(missing)}
            onChange={event => change(id, { amount: event.target.value })}
          />
          {rows.length > 2 && (
            <IconButton
              icon={Trash2}
              label={t('checkout.removeRow', { number: index + 1 })}
              onClick={() => onChange(rows.filter(row => row.id !== id))}
            />
          )}
        </div>
      ))}
      <Button icon={Plus} onClick={() => onChange([...rows, newRow()])}>
        {t('checkout.addRow')}
      </Button>
    </>
  );
}

function CreditStep({ total, clientId, onChooseClient, onCredit, money, onBack }: StepProps) {
  const { t } = useTexts();
  const [isAdding, setAdding] = useState(false);
  const clients = useQuery({
    queryKey: ['/clients', 'dropdown'],
    queryFn: async () =>
      (await request<{ client_id: number; name: string; phone: string | null }[]>('/clients/dropdown/all'))
        .data,
  });
  return (
    <div className="step">
      <div className="line">
        <IconButton icon={ArrowLeft} label={t('checkout.back')} onClick={onBack} />
      </div>
      <SelectField
        label={t('checkout.client')}
        value={clientId}
        note={t(clientId ? 'checkout.clientChosen' : 'checkout.clientNeeded')}
        onChange={event => onChooseClient(event.target.value)}
      >
        <option value="">{t('checkout.noClient')}</option>
        {clients.data?.map(({ client_id, name, phone }) => (
          <option key={client_id} value={client_id}>
            {phone ? `${name} - ${phone}` : name}
          </option>
        ))}
      </SelectField>
      <Button icon={Plus} onClick={() => setAdding(true)}>
        {t('checkout.newClient')}
      </Button>
      <Button kind="primary" icon={HandCoins} disabled={!clientId} onClick={onCredit}>
        {t('checkout.credit')} {money(total)}
      </Button>
      {isAdding && (
        <ContactModal
          kind="client"
          onSaved={async ({ client_id }) => {
            await clients.refetch();
            onChooseClient(String(client_id));
          }}
          onClose={() => setAdding(false)}
        />
      )}
    </div>
  );
}
