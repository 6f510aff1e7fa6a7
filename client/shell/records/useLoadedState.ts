import { useState } from 'react';

/**
 * State of a dialog that begins with a value which has to be loaded first. Later values are ignored: what the user has
 * seen stays, until she changes it herself.
 */
export function useLoadedState<Value>(loaded: Value | undefined) {
  const [value, setValue] = useState(loaded);
  if (value === undefined && loaded !== undefined) setValue(loaded);
  return [value, setValue as (value: Value) => void] as const;
}
