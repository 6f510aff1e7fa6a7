import { parseStored } from './storage.ts';

/** What an entry holds under each id: the accounts of a counter. */
const rowsOf = (text: string | null) =>
  new Map<string, object>((parseStored(text)?.tabs ?? []).map((row: { id: string }) => [row?.id, row]));

const isSame = (one?: object, other?: object) => JSON.stringify(one) === JSON.stringify(other);

/**
 * An entry as it was copied, with what somebody has done since the start laid over it. `found` is what a power cut had
 * left of it. Accounts are taken one by one: whoever has sold at one of them has not closed all others.
 */
export function laidOver(copied: string | null, here: string | null, found: string | null): string | null {
  if (here === found) return copied;
  const [before, left, now] = [copied, found, here].map(rowsOf) as [Rows, Rows, Rows];
  if (here === copied || before.size === 0 || now.size === 0) return here;
  const ids = [...new Set([...before.keys(), ...now.keys()])];
  const tabs = ids.flatMap(id => (isSame(now.get(id), left.get(id)) ? before : now).get(id) ?? []);
  return JSON.stringify({ ...parseStored(here), tabs });
}

type Rows = ReturnType<typeof rowsOf>;
