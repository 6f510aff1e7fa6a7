import { useMutation } from '@tanstack/react-query';
import { toastService } from '../notifications.ts';
import { queryClient } from '../queryClient.ts';
import { useTexts } from '../texts/useTexts.ts';

/** Everything that was read from the addresses is read again where it shows. */
export const refresh = (...paths: string[]) =>
  Promise.all(paths.map(path => queryClient.invalidateQueries({ queryKey: [path] })));

interface ChangeOptions<Values, Saved> {
  change: (values: Values) => Promise<{ data: Saved }>;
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
  return useMutation({
    mutationFn: options.change,
    onSuccess: async ({ data }) => {
      const { done, doneNote } = options;
      toastService.success(done, typeof doneNote === 'function' ? doneNote(data) : doneNote);
      options.onDone?.(data);
      await refresh(...options.refreshes);
    },
    onError: ({ message }) =>
      options.onRefused?.(message) || toastService.error(options.failed ?? t('common.error'), message),
  });
}
