/** Maximum number of keys in one statement. */
const MAX_KEYS = 10_000;

/** Splits a list into parts, by default as long as one statement can name them by their keys. */
export function* batchesOf<Entry>(list: readonly Entry[], size = MAX_KEYS): Generator<Entry[], undefined> {
  for (let from = 0; from < list.length; from += size) yield list.slice(from, from + size);
}
