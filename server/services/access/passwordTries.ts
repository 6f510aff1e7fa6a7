import { Allowance } from '../../lib/allowance.ts';
import { HttpError } from '../../lib/errors.ts';
import { inNameOf } from '../../lib/fairSemaphore.ts';
import { inHashingTurn } from '../../model/access/user.ts';

/** Where somebody who has not signed in is. */
export interface Caller {
  /** What tells the device from others, as far as the server can see. */
  address: string;
  /** What the device cannot change. Others may have the same. */
  connection: string;
}

const ofAccount = new Allowance(10);
const ofConnection = new Allowance(100);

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
  return inNameOf(connection, () => inHashingTurn(testInTurn));
}
