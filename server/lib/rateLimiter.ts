import { hash } from 'node:crypto';

const MAX_KEYS = 10_000;
const DEFAULT_WINDOW_MS = 15 * 60_000;

/** Bounds the memory for each key: clients that are not signed in could send very long ones. */
const digest = (key: string) => hash('sha256', key);

/**
 * Rate limiter with a fixed window for each key, which begins with the first use and is never extended. Counts are kept
 * in memory for a limited number of keys, and expire by a monotonic clock.
 */
export class RateLimiter {
  readonly limit: number;
  readonly #windowMs: number;
  readonly #uses = new Map<string, { count: number; until: number }>();

  constructor(limit: number, windowMs = DEFAULT_WINDOW_MS) {
    this.limit = limit;
    this.#windowMs = windowMs;
  }

  isExhausted(key: string): boolean {
    const uses = this.#uses.get(digest(key));
    return uses !== undefined && uses.until > performance.now() && uses.count >= this.limit;
  }

  /** Counts one use and returns the new count; undefined if the limit was reached before. */
  consume(key: string): number | undefined {
    this.#removeExpired();
    if (this.isExhausted(key)) return undefined;
    const name = digest(key);
    const { count, until } = this.#uses.get(name) ?? { count: 0, until: performance.now() + this.#windowMs };
    this.#uses.set(name, { count: count + 1, until });
    return count + 1;
  }

  /** Removes expired counts, and the oldest one if there are too many keys. */
  #removeExpired() {
    for (const [key, { until }] of this.#uses) if (until <= performance.now()) this.#uses.delete(key);
    const [oldest] = this.#uses.keys();
    if (oldest !== undefined && this.#uses.size >= MAX_KEYS) this.#uses.delete(oldest);
  }
}
