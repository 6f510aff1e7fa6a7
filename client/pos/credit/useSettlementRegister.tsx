import { useApiQuery } from '../../shell/records/useApiQuery.ts';
import { useLoadedState } from '../../shell/records/useLoadedState.ts';
import { useTexts } from '../../shell/texts/useTexts.ts';
import { Options, SelectField } from '../../shell/ui/Field.tsx';
import { Notice } from '../../shell/ui/Signs.tsx';
import { findMethod, mainMethod, sortMethods } from '../bill/payments.ts';
import { PaymentMethodField } from '../register/PaymentMethodField.tsx';
import { isAtOtherTill } from '../till.ts';
import { CREDIT_ACCOUNTS_PATH, type CreditSale, type SettlementRegister } from './debts.ts';

/**
 * Open register and method for a payment, with their fields. Initially the register of the sales, if it is open. Without
 * it, or if the register closes meanwhile, the cashier has to choose: the money lies in one drawer.
 */
export function useSettlementRegister(sales: readonly CreditSale[] | undefined) {
  const { t } = useTexts();
  const reading = useApiQuery<SettlementRegister[]>(`${CREDIT_ACCOUNTS_PATH}/registers`, { gcTime: 0 });
  const { data: registers = [] } = reading;
  const findRegister = (id: number | null | undefined) => registers.find(each => each.terminal_id === id);
  const registerOfSales = sales?.map(sale => findRegister(sale.terminal_id)).find(Boolean);
  const [terminalId, chooseTerminal] = useLoadedState(
    sales && reading.data && (registerOfSales?.terminal_id ?? null),
  );
  const register = findRegister(terminalId);
  const methods = sortMethods(register?.methods);
  const [methodId, chooseMethod] = useLoadedState(mainMethod([], methods)?.payment_method_id);
  const method = findMethod(methods, methodId);
  const fields = (
    <>
      <SelectField
        label={t('settlement.terminal')}
        {...(!registerOfSales && { note: t('settlement.otherTerminal') })}
        value={register?.terminal_id ?? ''}
        onChange={event => chooseTerminal(Number(event.target.value))}
      >
        <option value="" disabled>
          {t('settlement.chooseTerminal')}
        </option>
        <Options of={registers.map(({ terminal_id, terminal_name }) => [terminal_id, terminal_name])} />
      </SelectField>
      {register && (
        <PaymentMethodField
          label={t('settlement.method')}
          methods={methods}
          method={method}
          onChoose={chooseMethod}
        />
      )}
      {register && isAtOtherTill(register.terminal_id) && (
        <Notice tone="warn">{t('settlement.otherTill', { till: register.terminal_name })}</Notice>
      )}
    </>
  );
  return { reading, hasRegister: registers.length > 0, register, method, fields };
}
