import { useEffect, useState } from 'react';
import type { ObservableState } from '../../shell/start/desktopBridge.ts';

/** Live state of a part of the desktop app, and a function that reads it again. A failed read keeps the last state. */
export function useDesktopState<State>(part: ObservableState<State>, initialState: State) {
  const [state, setState] = useState(initialState);
  const readState = () => part.getState?.().then(setState, console.warn);
  // biome-ignore lint/correctness/useExhaustiveDependencies: the desktop app stays the same
  useEffect(() => {
    readState();
    return part.onStateChange?.(setState);
  }, []);
  return [state, readState] as const;
}
