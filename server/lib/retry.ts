import { setTimeout as delay } from 'node:timers/promises';
import { isTransactionConflict } from './errors.ts';
import { WAIT_TIMEOUT_MS } from './fairSemaphore.ts';

/** Upper limit of the random delay, which keeps two conflicting operations from colliding again. */
const MAX_DELAY_MS = 50;

/** Retries work that fails with a temporary error, until the wait timeout or the maximum number of tries. */
export async function retry<Result>(
  work: () => Result | Promise<Result>,
  isTemporary: (error: unknown) => boolean,
  maxTries = Number.POSITIVE_INFINITY,
): Promise<Result> {
  const end = performance.now() + WAIT_TIMEOUT_MS;
  for (let tries = 1; ; tries += 1) {
    try {
      return await work();
    } catch (error) {
      if (!isTemporary(error) || tries === maxTries || performance.now() > end) throw error;
      await delay(Math.random() * MAX_DELAY_MS);
    }
  }
}

/** Retries work that a deadlock or lock timeout has rolled back. */
export const retryConflicts = <Result>(work: () => Promise<Result>) => retry(work, isTransactionConflict, 20);
