/*
 * Renders a select field that keeps no choice of its own: `method` decides what is shown, and a
 * new choice only shows once the parent has passed it back after `onChoose`.
 */
import type { SessionPaymentMethod } from '../../operations/openRegister.ts';
import { useTexts } from '../../shell/texts/useTexts.ts';
import { Options, SelectField } from '../../shell/ui/Field.tsx';

type Method = Pick<SessionPaymentMethod, 'payment_method_id' | 'payment_method_name'>;

interface PaymentMethodFieldProps {
  label: string;
  methods: readonly Method[];
  /**
   * While this is undefined, the empty option is shown. It is disabled, so nobody can go back to
   * it, and `onChoose` does not get the 0 that `Number('')` would give.
   */
  method: Method | undefined;
  error?: string | undefined;
  onChoose: (payment_method_id: number) => void;
}

/** Selects one of the payment methods that the open register takes. */
export function PaymentMethodField({ label, methods, method, error, onChoose }: PaymentMethodFieldProps) {
  const { t } = useTexts();
  return (
    <SelectField
      label={label}
      value={method?.payment_method_id ?? ''}
      error={error}
      onChange={event => onChoose(Number(event.target.value))}
    >
      <option value="" disabled>
        {t(methods.length > 0 ? 'checkout.chooseMethod' : 'checkout.noMethods')}
      </option>
      <Options of={methods.map(each => [each.payment_method_id, each.payment_method_name])} />
    </SelectField>
  );
}
