import { parseStored } from './storage.ts';

/** The accounts of a counter that an entry contains, by id. */
const tabsById = (text: string | null) =>
  new Map<string, object>((parseStored(text)?.tabs ?? []).map((row: { id: string }) => [row?.id, row]));

const isSame = (one?: object, other?: object) => JSON.stringify(one) === JSON.stringify(other);

/**
 * Three-way merge of a stored entry: the copy, with the changes made since the page was loaded. `base` is what was left
 * in `localStorage` after a power cut. Accounts are merged one by one, so that a sale at one of them does not discard
 * the others.
 */
export function mergeStoredEntry(
  copied: string | null,
  current: string | null,
  base: string | null,
): string | null {
  if (current === base) return copied;
  const [copiedTabs, baseTabs, currentTabs] = [copied, base, current].map(tabsById) as [Tabs, Tabs, Tabs];
  if (current === copied || copiedTabs.size === 0 || currentTabs.size === 0) return current;
  const ids = [...new Set([...copiedTabs.keys(), ...currentTabs.keys()])];
  const tabs = ids.flatMap(
    id => (isSame(currentTabs.get(id), baseTabs.get(id)) ? copiedTabs : currentTabs).get(id) ?? [],
  );
  return JSON.stringify({ ...parseStored(current), tabs });
}

type Tabs = ReturnType<typeof tabsById>;
