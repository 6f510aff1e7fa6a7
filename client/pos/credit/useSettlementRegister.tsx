import { useState } from 'react';
import { useApiQuery } from '../../shell/records/useApiQuery.ts';
import { useTexts } from '../../shell/texts/useTexts.ts';
import { Options, SelectField } from '../../shell/ui/Field.tsx';
import { mainMethod, sortMethods } from '../bill/payments.ts';
import { PaymentMethodField } from '../register/PaymentMethodField.tsx';
import { CREDIT_ACCOUNTS_PATH, type CreditSale, type SettlementRegister } from './debts.ts';

/** Open register and method for a payment, with their fields. Initially the register of the sales, if it is open. */
export function useSettlementRegister(sales: readonly CreditSale[]) {
  const { t } = useTexts();
  const [terminalId, chooseTerminal] = useState<number>();
  const [methodId, chooseMethod] = useState<number>();
  const reading = useApiQuery<SettlementRegister[]>(`${CREDIT_ACCOUNTS_PATH}/registers`);
  const { data: registers = [] } = reading;
  const findRegister = (id: number | null | undefined) => registers.find(each => each.terminal_id === id);
  const [registerOfSales] = sales.flatMap(({ terminal_id }) => findRegister(terminal_id) ?? []);
  const register =
    findRegister(terminalId) ?? registerOfSales ?? (registers.length === 1 ? registers[0] : undefined);
  const methods = sortMethods(register?.methods);
  const method = mainMethod([{ payment_method_id: methodId }], methods);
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
      <PaymentMethodField
        label={t('settlement.method')}
        methods={methods}
        method={method}
        onChoose={chooseMethod}
      />
    </>
  );
  return { reading, hasRegister: registers.length > 0, register, method, fields };
}
