import { useState } from 'react';
import { parseStored, readStored, store } from './storage.ts';

/** State that is kept on the device for the next visit. */
export function usePersistentState<Value>(key: string, initial: Value) {
  const [value, setValue] = useState<Value>(() => parseStored(readStored(key)) ?? initial);
  const keep = (next: Value) => {
    store(key, JSON.stringify(next));
    setValue(next);
  };
  return [value, keep] as const;
}
