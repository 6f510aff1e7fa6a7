import { useEffect } from 'react';
import { toastService } from '../../shell/notifications.ts';

/** Ends a count that somebody else was quicker with, and says so once. Without a note nobody was. */
export function useOvertaken(title: string, note: string | undefined, onOver: () => void) {
  const isOver = note !== undefined;
  // biome-ignore lint/correctness/useExhaustiveDependencies: it is told once
  useEffect(() => {
    if (!isOver) return;
    toastService.success(title, note);
    onOver();
  }, [isOver]);
}
