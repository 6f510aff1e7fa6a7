import { setTimeout as pause } from 'node:timers/promises';
import { isConflict } from './errors.ts';
import { PATIENCE } from './fairSemaphore.ts';

/** In milliseconds. Two that met must not meet again at once. */
const LONGEST_PAUSE = 50;

/** Does the work again as long as it fails for a reason that passes, and somebody may still wait for it. */
export async function patiently<Result>(
  work: () => Result | Promise<Result>,
  passes: (error: unknown) => boolean,
  mostTries = Number.POSITIVE_INFINITY,
): Promise<Result> {
  const end = performance.now() + PATIENCE;
  for (let tries = 1; ; tries += 1) {
    try {
      return await work();
    } catch (error) {
      if (!passes(error) || tries === mostTries || performance.now() > end) throw error;
      await pause(Math.random() * LONGEST_PAUSE);
    }
  }
}

/** For work that is given up in favour of somebody else's. */
export const afterConflicts = <Result>(work: () => Promise<Result>) => patiently(work, isConflict, 20);
