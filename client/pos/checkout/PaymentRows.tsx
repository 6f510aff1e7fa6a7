import { Plus, Trash2 } from 'lucide-react';
import type { SessionPaymentMethod } from '../../operations/openRegister.ts';
import { useTexts } from '../../shell/texts/useTexts.ts';
import { Button, IconButton } from '../../shell/ui/Button.tsx';
import { AmountField } from '../../shell/ui/NumberField.tsx';
import { amountError, writeAmount } from '../../shell/values/amounts.ts';
import { sumOf } from '../bill/money.ts';
import { findMethod, invalidFieldOf, newSplitPayment, paymentsOfRows } from '../bill/payments.ts';
import type { SplitPayment } from '../bill/posTab.ts';
import { PaymentMethodField } from '../register/PaymentMethodField.tsx';

interface PaymentRowsProps {
  rows: readonly SplitPayment[];
  methods: readonly SessionPaymentMethod[];
  /** Amount that the rows have to pay together. */
  total: number;
  onChange: (rows: SplitPayment[]) => void;
}

/** Rows of a payment that is split among several methods. */
export function PaymentRows(props: PaymentRowsProps) {
  const { rows, onChange } = props;
  const { t } = useTexts();
  return (
    <div className="payment-rows">
      <h3>{t('checkout.share')}</h3>
      {rows.map((row, index) => (
        <PaymentRow key={row.id} {...props} row={row} number={index + 1} />
      ))}
      <Button icon={Plus} onClick={() => onChange([...rows, newSplitPayment()])}>
        {t('checkout.addRow')}
      </Button>
    </div>
  );
}

function PaymentRow(props: PaymentRowsProps & { row: SplitPayment; number: number }) {
  const { rows, methods, total, onChange, row, number } = props;
  const { t } = useTexts();
  const method = findMethod(methods, row.payment_method_id);
  const invalidField = invalidFieldOf(row, methods);
  const change = (values: Partial<SplitPayment>) =>
    onChange(rows.map(each => (each === row ? { ...row, ...values } : each)));
  const fill = () => {
    const others = rows.filter(each => each !== row);
    change({ amount: writeAmount(Math.max(0, total - sumOf(paymentsOfRows(others, methods)))) });
  };
  return (
    <div className="payment-row">
      <PaymentMethodField
        label={`#${number} ${t('checkout.method')}`}
        methods={methods}
        method={method}
        error={invalidField === 'method' ? t('checkout.chooseMethod') : undefined}
        onChoose={payment_method_id => change({ payment_method_id })}
      />
      <AmountField
        label={`#${number} ${t('checkout.amount')}`}
        value={row.amount}
        error={invalidField === 'amount' ? amountError(row.amount, t) : undefined}
        onChange={event => change({ amount: event.target.value })}
        after={
          <Button kind="quiet" title={t('checkout.fillNote')} disabled={!method} onClick={fill}>
            {t('checkout.fill')}
          </Button>
        }
      />
      {number < rows.length && (
        <IconButton
          icon={Trash2}
          label={t('checkout.removeRow', { number })}
          onClick={() => onChange(rows.filter(each => each !== row))}
        />
      )}
    </div>
  );
}
