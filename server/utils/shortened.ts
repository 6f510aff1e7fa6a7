/** In letters of JSON. The answer to a sale of twenty lines is shorter. */
const ROOM = 20_000;

/**
 * A value as JSON knows it; of one that is too long only the parts for which there is room, the shortest first: keys,
 * numbers and names. A list that has no room is an empty one, for half of it would look whole.
 */
export function shortened(value: unknown, room = ROOM): unknown {
  const plain = plainOf(value);
  if (lengthOf(plain, room) <= room) return plain;
  if (Array.isArray(plain)) return [];
  if (typeof plain !== 'object') return undefined;
  const parts = Object.entries(plain as object).map(([name, part]) => ({
    name,
    part,
    length: lengthOf(part, room),
  }));
  let left = room;
  const kept = parts
    .sort((one, other) => one.length - other.length)
    .flatMap(({ name, part }) => {
      const short = left > 0 ? shortened(part, left) : undefined;
      left -= name.length + lengthOf(short, left);
      return short === undefined ? [] : [[name, short]];
    });
  return Object.fromEntries(kept);
}

/** A record decides itself what it shows. */
const plainOf = (value: unknown): unknown =>
  (value as { toJSON?: () => unknown } | null | undefined)?.toJSON?.() ?? value;

/** About how many letters a value takes. Where it takes more than so many, nobody looks at all of it. */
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
