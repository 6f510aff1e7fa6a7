import { useMutation } from '@tanstack/react-query';
import { toastService } from '../notifications.ts';
import { queryClient } from '../queryClient.ts';
import { type SendOnce, useSendOnce } from '../sending/useSendOnce.ts';
import { RequestError } from '../session/api.ts';
import { useTexts } from '../texts/useTexts.ts';

/** Everything that was read from the addresses is read again where it shows. */
export const refresh = (...paths: string[]) =>
  Promise.all(paths.map(path => queryClient.invalidateQueries({ queryKey: [path] })));

/** The same without haste: it is read again when somebody comes back to it. */
export const outdate = (path: string) =>
  queryClient.invalidateQueries({ queryKey: [path], refetchType: 'none' });

interface ChangeOptions<Values, Saved> {
  /** What must not happen twice goes through `sendOnce`. */
  change: (values: Values, sendOnce: SendOnce) => Promise<{ data: Saved }>;
  /** What somebody calls it who has left before the server could tell what became of it. */
  title?: string;
  /** The addresses whose lists show the record. */
  refreshes: string[];
  done: string;
  doneNote?: string | ((saved: Saved) => string) | undefined;
  /** What did not happen, when it was refused. */
  failed?: string | undefined;
  /** Says why it was refused; false leaves it to the server's words. */
  onRefused?: ((reason: string) => boolean) | undefined;
  onDone?: (saved: Saved) => void;
}

/** Stores something, says so, and lets every list show it. A refusal is told and changes nothing. */
export function useChange<Values, Saved = unknown>(options: ChangeOptions<Values, Saved>) {
  const { t } = useTexts();
  const sendOnce = useSendOnce(options.title ?? options.done);
  return useMutation({
    mutationFn: (values: Values) => options.change(values, sendOnce),
    onSuccess: async ({ data }) => {
      const { done, doneNote } = options;
      toastService.success(done, typeof doneNote === 'function' ? doneNote(data) : doneNote);
      options.onDone?.(data);
      await refresh(...options.refreshes);
    },
    onError: async error => {
      const { message } = error;
      const status = error instanceof RequestError ? error.status : undefined;
      if (!options.onRefused?.(message)) toastService.error(options.failed ?? t('common.error'), message);
      // The server holds something that the screen does not show yet.
      if (status === 409) await refresh(...options.refreshes);
      // It may have stored what it did not answer, and nobody shall write that down again.
      if (status === undefined) refresh(...options.refreshes);
    },
  });
}
