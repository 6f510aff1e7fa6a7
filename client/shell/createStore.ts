import { useSyncExternalStore } from 'react';

/** Global state, shared by components and other code. */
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
    /** Calls the listener after each change, until the returned function is called. */
    subscribe,
    set(next: Value) {
      value = next;
      for (const listener of listeners) listener();
    },
    /** Hook for the value; the component renders again when it changes. */
    use: () => useSyncExternalStore(subscribe, get),
  };
}
