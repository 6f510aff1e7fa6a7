import { setTimeout as pause } from 'node:timers/promises';
import { isConflict } from './errors.ts';
import { PATIENCE } from './turnstile.ts';

const MOST_TRIES = 20;
/** In milliseconds. Two that met must not meet again at once. */
const LONGEST_PAUSE = 50;

/** Does the work again as long as it is given up in favour of somebody else's, and somebody may still wait for it. */
export async function afterConflicts<Result>(work: () => Promise<Result>): Promise<Result> {
  const end = Date.now() + PATIENCE;
  for (let tries = 1; ; tries += 1) {
    try {
      return await work();
    } catch (error) {
      if (!isConflict(error) || tries === MOST_TRIES || Date.now() > end) throw error;
      await pause(Math.random() * LONGEST_PAUSE);
    }
  }
}
