import { difference } from '../../shared/money.ts';
import { readNumber } from './input.ts';

/** True if an amount has changed since the client displayed it (`shown`). Clients of earlier versions do not send it. */
export function isOutdated(shown: unknown, amount: number, currency: string): boolean {
  const seen = readNumber(shown);
  return seen !== undefined && difference(seen, amount, currency) !== 0;
}
