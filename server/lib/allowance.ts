import { hash } from 'node:crypto';

const MOST_KEYS = 10_000;
const QUARTER_OF_AN_HOUR = 15 * 60_000;

/** Strangers send long keys. */
const digest = (key: string) => hash('sha256', key);

/**
 * Rate limiter: a fixed window for each key, which begins with its first use and is never extended. Counts lie in memory,
 * for a limited number of keys, and expire by a monotonic clock.
 */
export class Allowance {
  readonly most: number;
  readonly #window: number;
  readonly #uses = new Map<string, { count: number; until: number }>();

  constructor(most: number, window = QUARTER_OF_AN_HOUR) {
    this.most = most;
    this.#window = window;
  }

  isUsedUp(key: string): boolean {
    const uses = this.#uses.get(digest(key));
    return uses !== undefined && uses.until > performance.now() && uses.count >= this.most;
  }

  /** Counts one use more and tells how many there are now; none when all were used before. */
  use(key: string): number | undefined {
    this.#forget();
    if (this.isUsedUp(key)) return undefined;
    const name = digest(key);
    const { count, until } = this.#uses.get(name) ?? { count: 0, until: performance.now() + this.#window };
    this.#uses.set(name, { count: count + 1, until });
    return count + 1;
  }

  #forget() {
    for (const [key, { until }] of this.#uses) if (until <= performance.now()) this.#uses.delete(key);
    const [oldest] = this.#uses.keys();
    if (oldest !== undefined && this.#uses.size >= MOST_KEYS) this.#uses.delete(oldest);
  }
}
