import { setTimeout as delay } from 'node:timers/promises';
import { isConflict } from './errors.ts';
import { PATIENCE } from './fairSemaphore.ts';

/** Upper limit of the random delay, which keeps two conflicting operations from colliding again. */
const MAX_DELAY_MS = 50;

/** Retries work that fails with a temporary error, until the wait timeout or the maximum number of tries. */
export async function patiently<Result>(
  work: () => Result | Promise<Result>,
  isTemporary: (error: unknown) => boolean,
  maxTries = Number.POSITIVE_INFINITY,
): Promise<Result> {
  const end = performance.now() + PATIENCE;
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
export const afterConflicts = <Result>(work: () => Promise<Result>) => patiently(work, isConflict, 20);
