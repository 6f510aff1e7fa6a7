import { HttpError } from '../../lib/errors.ts';
import { RateLimiter } from '../../lib/rateLimiter.ts';
import { withHashingSlot } from '../../model/access/user.ts';

/** Origin of a request without sign-in, for rate limits. */
export interface RemoteAddress {
  /** Identifies the device as far as possible. */
  address: string;
  /** Part of the address that the client cannot change. Several devices may share it. */
  connection: string;
}

const accountLimiter = new RateLimiter(10);
const connectionLimiter = new RateLimiter(100);

/**
 * Rate limiter for passwords: runs `test`, unless there were too many wrong passwords for the account from this device,
 * or from this connection. Only attempts count for which `test` returns a falsy value.
 */
export function tryPassword<Result>(
  { address, connection }: RemoteAddress,
  account: string,
  test: () => Promise<Result>,
): Promise<Result> {
  const key = JSON.stringify([account.toLowerCase(), address]);
  const requireRemainingAttempt = (isLeft: unknown) => {
    if (!isLeft) throw new HttpError(429, 'Too many wrong passwords. Try again in 15 minutes');
  };
  const testWithinLimits = async () => {
    requireRemainingAttempt(!accountLimiter.isExhausted(key) && !connectionLimiter.isExhausted(connection));
    const result = await test();
    // Concurrent attempts beyond the limit get the same refusal, so that they do not learn whether the password was
    // wrong.
    if (!result)
      requireRemainingAttempt(accountLimiter.consume(key) && connectionLimiter.consume(connection));
    return result;
  };
  return withHashingSlot(testWithinLimits);
}
