import { useState } from 'react';
import { readStored, store } from './storage.ts';

/** A choice that the device keeps for the next visit. */
export function usePersistentState<Value>(key: string, initial: Value) {
  const [value, setValue] = useState<Value>(() => parse(readStored(key)) ?? initial);
  const keep = (next: Value) => {
    store(key, JSON.stringify(next));
    setValue(next);
  };
  return [value, keep] as const;
}

function parse(text: string | null) {
  try {
    return JSON.parse(text ?? 'null');
  } catch {
    return null;
  }
}
