import type { OutboxEntry } from '../../shell/outbox/outboxEntries.ts';
import { isNotStored } from '../../shell/outbox/requestStatus.ts';
import type { Bill } from '../bill/bill.ts';
import { canSkipCheckout, settle } from '../bill/payments.ts';
import type { TerminalState } from '../register/useTerminalState.ts';

/** What the charge button of an order says and does. */
export interface ChargeButton {
  /** Text key in `sale`. */
  text: 'charge' | 'giveBack' | 'save' | 'sending' | 'sendAgain' | 'showReceipt';
  /** Amount to take or to give back; undefined if the button shows none. */
  amount?: number;
  /** `resume` continues with the request that was sent before. Undefined disables the button. */
  action?: 'checkout' | 'save' | 'resume' | undefined;
}

export interface ChargeConditions {
  terminalState: Pick<TerminalState, 'methods' | 'session'>;
  /** True if the lines, their stock and the user's rights allow the charge. */
  isChargeable: boolean;
  isLocked: boolean;
  /** Request that charges the order. */
  sent?: Pick<OutboxEntry, 'fate'> | undefined;
}

export function chargeButtonOf(bill: Bill, conditions: ChargeConditions): ChargeButton {
  const { isLocked, sent } = conditions;
  if (sent?.fate.state === 'stored') return { text: 'showReceipt', action: 'resume' };
  const button = unlockedButtonOf(bill, conditions);
  if (sent && isNotStored(sent.fate)) return { ...button, text: 'sendAgain', action: 'resume' };
  return isLocked ? { ...button, text: 'sending', action: undefined } : button;
}

function unlockedButtonOf(bill: Bill, { terminalState, isChargeable }: ChargeConditions): ChargeButton {
  const { methods, session } = terminalState;
  const { restoreMovement, balance } = bill;
  if (canSkipCheckout(bill, methods)) return { text: 'save', action: isChargeable ? 'save' : undefined };
  const action = isChargeable && session ? 'checkout' : undefined;
  // A refund that cannot be given is not announced. The checkout explains why.
  const canGiveBack = action && !settle(bill, methods).problem;
  if (balance < 0 && canGiveBack) return { text: 'giveBack', amount: -balance, action };
  if (restoreMovement && balance <= 0) return { text: 'save', action };
  return { text: 'charge', amount: Math.max(0, balance), action };
}
