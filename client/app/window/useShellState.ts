import { useEffect, useState } from 'react';
import type { Watched } from '../../shell/start/desktop.ts';

/** What the shell tells of a part of itself, and a way to ask again. Where it does not answer, nothing changes. */
export function useShellState<State>(part: Watched<State>, first: State) {
  const [state, setState] = useState(first);
  const ask = () => part.getState?.().then(setState, console.warn);
  // biome-ignore lint/correctness/useExhaustiveDependencies: the shell stays the same
  useEffect(() => {
    ask();
    return part.onStateChange?.(setState);
  }, []);
  return [state, ask] as const;
}
