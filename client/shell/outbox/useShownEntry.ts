import { useState } from 'react';
import { useLocation } from 'react-router';
import type { OutboxEntry } from './outboxEntries.ts';
import { keyOf } from './sendEntry.ts';

interface ShownEntry {
  key?: string | undefined;
  isUrgent?: boolean | undefined;
  /** Path of the screen on which it was displayed last. */
  pathname?: string;
}

/**
 * Selects the entry that a notice displays. It stays while others come and go, so that the user decides about the one that
 * was read. One that is not urgent would hide a later change that was not stored, so it gives way to an urgent one: on the
 * next screen, or while a dialog covers the notice. At any other time, buttons could move under a finger that is about to
 * press. A change that has just been stored gives way at once, because it had no buttons before.
 */
export function useShownEntry(
  entries: readonly OutboxEntry[],
  isUrgent: (entry: OutboxEntry) => boolean,
  isCovered: boolean,
) {
  const { pathname } = useLocation();
  const [shown, setShown] = useState<ShownEntry>({});
  const current = entries.find(each => keyOf(each) === shown.key);
  const mayGiveWay = isCovered || pathname !== shown.pathname || (current && shown.isUrgent);
  let entry = current ?? entries[0];
  if (entry && mayGiveWay && !isUrgent(entry)) entry = entries.find(isUrgent) ?? entry;
  const next = { key: keyOf(entry), isUrgent: entry && isUrgent(entry), pathname };
  if (next.key !== shown.key || next.isUrgent !== shown.isUrgent || pathname !== shown.pathname)
    setShown(next);
  return { entry, showEntry: (other: OutboxEntry | undefined) => setShown({ key: keyOf(other), pathname }) };
}
