import { useEffect } from 'react';
import { toastService } from '../../shell/notifications.ts';

/** Closes a dialog, with a notification, once its task was done elsewhere. `note` is undefined until then. */
export function useCloseWhenDone(title: string, note: string | undefined, onClose: () => void) {
  const isDone = note !== undefined;
  // biome-ignore lint/correctness/useExhaustiveDependencies: notifies once
  useEffect(() => {
    if (!isDone) return;
    toastService.success(title, note);
    onClose();
  }, [isDone]);
}
