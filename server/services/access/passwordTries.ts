import { Allowance } from '../../lib/allowance.ts';
import { HttpError } from '../../lib/errors.ts';

/** Where somebody who gives a password is. */
export interface Caller {
  /** The address of the device. Within the shop's network the sender can choose it. */
  address: string;
  /** The farthest address that nobody can choose: that of the device, or of a proxy that speaks for it. */
  connection: string;
}

const ofAccount = new Allowance(10);
const ofConnection = new Allowance(100);

/**
 * Tests a password for an account, unless too many were wrong. The test gives nothing or false for a wrong one;
 * only those count.
 */
export async function tryPassword<Result>(
  { address, connection }: Caller,
  account: string,
  test: () => Promise<Result>,
): Promise<Result> {
  const key = JSON.stringify([account.toLowerCase(), address]);
  const requireTry = (isLeft: unknown) => {
    if (!isLeft) throw new HttpError(429, 'Too many wrong passwords. Try again in 15 minutes');
  };
  requireTry(!ofAccount.isUsedUp(key));
  // Counts as wrong until it is known: every test takes time, and thousands may be sent at once.
  requireTry(ofConnection.use(connection));
  let isWrong = false;
  try {
    const result = await test();
    // Of those that were sent at once none may tell more than the first few.
    requireTry(!ofAccount.isUsedUp(key));
    isWrong = !result;
    return result;
  } finally {
    if (isWrong) ofAccount.use(key);
    else ofConnection.giveBack(connection);
  }
}
