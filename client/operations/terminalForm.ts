import { pickFormValues } from '../shell/records/mergeChanges.ts';
import type { Register, Terminal } from './terminalTypes.ts';

/** Register in the form. */
type RegisterRow = Pick<Register, 'name' | 'code' | 'status' | 'payment_method_ids'> & {
  /** Undefined until it is stored. */
  register_id?: number;
  /** Identifies the register when forms are merged: its stored code and name, because each update changes its id. */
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

const identityOf = (register?: Pick<Register, 'name' | 'code'>) =>
  `${register?.code.trim()}::${register?.name.trim()}`;

const toRegisterRow = (register: Register): RegisterRow => ({
  ...pickFormValues(register, newRegister('')),
  register_id: register.register_id,
  key: identityOf(register),
});

/** Form values of a terminal. A terminal without registers gets the given one. */
export const toFormValues = (terminal: Terminal, register: RegisterRow): TerminalFormValues => ({
  ...pickFormValues(terminal, newTerminal(register)),
  location_id: String(terminal.location_id),
  registers: terminal.registers.length > 0 ? terminal.registers.map(toRegisterRow) : [register],
});

/** True if a previous register has the same name and code. The server would merge the two. */
export const isDuplicateRegister = (registers: readonly RegisterRow[], index: number) =>
  registers.slice(0, index).some(each => identityOf(each) === identityOf(registers[index]));

/** Payment methods of the other registers. A payment method belongs to one register only. */
export const methodsOfOtherRegisters = (registers: readonly RegisterRow[], index: number) =>
  registers.flatMap((register, position) => (position === index ? [] : register.payment_method_ids));
