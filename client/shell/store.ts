import { useSyncExternalStore } from 'react';

/** One value for the whole client, which components and other code share. */
export function createStore<Value>(first: Value) {
  let value = first;
  const listeners = new Set<() => void>();
  const get = () => value;
  const subscribe = (listener: () => void) => {
    listeners.add(listener);
    return () => listeners.delete(listener);
  };
  return {
    get,
    set(next: Value) {
      value = next;
      for (const listener of listeners) listener();
    },
    /** The value in a component, which is drawn again when it changes. */
    use: () => useSyncExternalStore(subscribe, get),
  };
}
