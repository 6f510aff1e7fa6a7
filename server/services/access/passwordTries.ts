import { hash } from 'node:crypto';
import { HttpError } from '../../lib/errors.ts';

/** Where somebody who gives a password is. */
export interface Caller {
  /** The address of the device. Within the shop's network the sender can choose it. */
  address: string;
  /** The farthest address that nobody can choose: that of the device, or of a proxy that speaks for it. */
  connection: string;
}

const WINDOW = 15 * 60_000;
const MOST_KEYS = 10_000;

/** Counts what went wrong under a key, for a quarter of an hour and for a bounded number of keys. */
class FailureCounter {
  readonly #most: number;
  readonly #failures = new Map<string, { count: number; until: number }>();

  constructor(most: number) {
    this.#most = most;
  }

  isExhausted(key: string): boolean {
    const failures = this.#failures.get(key);
    return failures !== undefined && failures.until > Date.now() && failures.count >= this.#most;
  }

  add(key: string) {
    this.#forget();
    const end = Date.now() + WINDOW;
    const { count, until } = this.#failures.get(key) ?? { count: 0, until: end };
    const isLast = count + 1 === this.#most;
    this.#failures.set(key, { count: count + 1, until: isLast ? end : until });
  }

  #forget() {
    for (const [key, { until }] of this.#failures) if (until <= Date.now()) this.#failures.delete(key);
    const [oldest] = this.#failures.keys();
    if (oldest !== undefined && this.#failures.size >= MOST_KEYS) this.#failures.delete(oldest);
  }
}

const ofAccount = new FailureCounter(10);
const ofConnection = new FailureCounter(100);

/**
 * Tests a password for an account, unless too many were wrong. The test gives nothing or false for a wrong one;
 * only those count.
 */
export async function tryPassword<Result>(
  { address, connection }: Caller,
  account: string,
  test: () => Promise<Result>,
): Promise<Result> {
  // A hash, because what is sent as an e-mail can be long.
  const key = hash('sha256', JSON.stringify([account.toLowerCase(), address]));
  const requireTriesLeft = () => {
    if (!ofAccount.isExhausted(key) && !ofConnection.isExhausted(connection)) return;
    throw new HttpError(429, 'Too many wrong passwords. Try again in 15 minutes');
  };
  requireTriesLeft();
  const result = await test();
  // Many can be tested at once, and then none may tell more than the first few.
  requireTriesLeft();
  if (!result) {
    ofAccount.add(key);
    ofConnection.add(connection);
  }
  return result;
}
