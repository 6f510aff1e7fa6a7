import { valuesIn } from '../shell/records/recordValues.ts';
import type { Register, Terminal } from './terminals.ts';

/** A register as the form has it. */
type RegisterRow = Pick<Register, 'name' | 'code' | 'status' | 'payment_method_ids'> & {
  /** None until it is stored. */
  register_id?: number;
  /** What it was called when it was read: a terminal that is changed gets new registers, with keys of their own. */
  key?: string;
};

export const newRegister = (name: string): RegisterRow => ({
  name,
  code: '',
  status: 'ACTIVE',
  payment_method_ids: [],
});

export const newTerminal = (register: RegisterRow) => ({
  location_id: '',
  terminal_name: '',
  status: 'ACTIVE' as Terminal['status'],
  registers: [register],
});

export type TerminalFormValues = ReturnType<typeof newTerminal>;

const nameOf = (register?: Pick<Register, 'name' | 'code'>) =>
  `${register?.code.trim()}::${register?.name.trim()}`;

const toRegisterRow = (register: Register): RegisterRow => ({
  ...valuesIn(register, newRegister('')),
  register_id: register.register_id,
  key: nameOf(register),
});

/** A terminal that has no register yet begins with the given one. */
export const toFormValues = (terminal: Terminal, register: RegisterRow): TerminalFormValues => ({
  ...valuesIn(terminal, newTerminal(register)),
  location_id: String(terminal.location_id),
  registers: terminal.registers.length > 0 ? terminal.registers.map(toRegisterRow) : [register],
});

/** The server tells registers apart by their names and codes, and would make one of two that have the same. */
export const isNamedBefore = (registers: readonly RegisterRow[], index: number) =>
  registers.slice(0, index).some(each => nameOf(each) === nameOf(registers[index]));

/** What the other registers take; a payment method belongs to one of them only. */
export const methodsElsewhere = (registers: readonly RegisterRow[], index: number) =>
  registers.flatMap((register, position) => (position === index ? [] : register.payment_method_ids));
