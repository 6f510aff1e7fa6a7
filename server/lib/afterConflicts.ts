import { setTimeout as pause } from 'node:timers/promises';
import { isConflict } from './errors.ts';

const MOST_TRIES = 20;
/** In milliseconds. Two that met must not meet again at once. */
const LONGEST_PAUSE = 50;

/** Does the work again as long as the server gives it up in favour of somebody else's. */
export async function afterConflicts<Result>(work: () => Promise<Result>): Promise<Result> {
  for (let tries = 1; ; tries += 1) {
    try {
      return await work();
    } catch (error) {
      if (!isConflict(error) || tries === MOST_TRIES) throw error;
      await pause(Math.random() * LONGEST_PAUSE);
    }
  }
}
