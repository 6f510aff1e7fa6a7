/** Length of the JSON in characters. The response for a sale with twenty lines is shorter. */
const MAX_LENGTH = 20_000;

/**
 * Truncates a value to a maximum length of its JSON. Keeps the shortest members of objects first: keys, numbers and
 * names. Lists that are too long become empty, because a truncated list would look complete.
 */
export function truncateJson(value: unknown, maxLength = MAX_LENGTH): unknown {
  const plain = plainOf(value);
  if (lengthOf(plain, maxLength) <= maxLength) return plain;
  if (Array.isArray(plain)) return [];
  if (typeof plain !== 'object') return undefined;
  const parts = Object.entries(plain as object).map(([name, part]) => ({
    name,
    part,
    length: lengthOf(part, maxLength),
  }));
  let left = maxLength;
  const kept = parts
    .sort((one, other) => one.length - other.length)
    .flatMap(({ name, part }) => {
      const short = left > 0 ? truncateJson(part, left) : undefined;
      left -= name.length + lengthOf(short, left);
      return short === undefined ? [] : [[name, short]];
    });
  return Object.fromEntries(kept);
}

/** Applies `toJSON`, which omits hidden columns of records. */
const plainOf = (value: unknown): unknown =>
  (value as { toJSON?: () => unknown } | null | undefined)?.toJSON?.() ?? value;

/** Estimates the length of the JSON. Stops counting above the maximum. */
function lengthOf(value: unknown, most: number): number {
  const plain = plainOf(value);
  if (typeof plain !== 'object' || plain === null) return String(plain).length;
  let length = 2;
  for (const name in plain) {
    length += name.length + 3 + lengthOf(plain[name as keyof typeof plain], most - length);
    if (length > most) break;
  }
  return length;
}
