import { useState } from 'react';
import { useReading } from '../../shell/records/useReading.ts';
import { isCash } from '../bill/payments.ts';
import { ACCOUNTS, type CreditSale, type OpenRegister } from './records.ts';

/** The open register that takes the money: that of the sales, or the one that somebody chooses in its place. */
export function useTill(sales: readonly CreditSale[]) {
  const [terminalId, chooseTerminal] = useState<number>();
  const [methodId, chooseMethod] = useState<number>();
  const reading = useReading<OpenRegister[]>([ACCOUNTS, 'registers'], `${ACCOUNTS}/registers`, {
    gcTime: 0,
  });
  const { data: registers = [] } = reading;
  const findRegister = (id: number | null | undefined) => registers.find(each => each.terminal_id === id);
  const [own] = sales.flatMap(({ terminal_id }) => findRegister(terminal_id) ?? []);
  const register = findRegister(terminalId) ?? own ?? (registers.length === 1 ? registers[0] : undefined);
  const methods = register?.methods ?? [];
  const method =
    methods.find(({ payment_method_id }) => payment_method_id === methodId) ??
    methods.find(isCash) ??
    methods[0];
  return { reading, registers, own, register, methods, method, chooseTerminal, chooseMethod };
}

export type Till = ReturnType<typeof useTill>;
