import { hash } from 'node:crypto';
import { Allowance } from '../../lib/allowance.ts';
import { HttpError } from '../../lib/errors.ts';
import { Turnstile } from '../../lib/turnstile.ts';

/** Where somebody who gives a password is. */
export interface Caller {
  /** The address of the device. Within the shop's network the sender can choose it. */
  address: string;
  /** The farthest address that nobody can choose: that of the device, or of a proxy that speaks for it. */
  connection: string;
}

const ofAccount = new Allowance(10);
const ofConnection = new Allowance(100);

/** Where passwords wait for their test, so that those from one connection do not hold up all others. */
const doors = Array.from({ length: 256 }, () => new Turnstile(3, 300));
/** Strangers have many addresses: a few of them share a door. */
const doorOf = (connection: string) => doors[hash('sha256', connection, 'buffer')[0] ?? 0] as Turnstile;

/**
 * Tests a password for an account, unless too many were wrong. The test gives nothing or false for a wrong one;
 * only those count.
 */
export function tryPassword<Result>(
  { address, connection }: Caller,
  account: string,
  test: () => Promise<Result>,
): Promise<Result> {
  const key = JSON.stringify([account.toLowerCase(), address]);
  const requireTry = (isLeft: unknown) => {
    if (!isLeft) throw new HttpError(429, 'Too many wrong passwords. Try again in 15 minutes');
  };
  const testInTurn = async () => {
    requireTry(!ofAccount.isUsedUp(key) && !ofConnection.isUsedUp(connection));
    const result = await test();
    // Of those that are tested at the same moment none may tell more than the first few.
    if (!result) requireTry(ofAccount.use(key) && ofConnection.use(connection));
    return result;
  };
  return doorOf(connection).pass(testInTurn, Number.POSITIVE_INFINITY);
}
