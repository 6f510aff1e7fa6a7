import { useMutation } from '@tanstack/react-query';
import { useState } from 'react';
import { toastService } from '../notifications.ts';
import { queryClient } from '../queryClient.ts';
import { RequestError } from '../session/api.ts';
import { useTexts } from '../texts/useTexts.ts';
import { newId } from './newId.ts';

/** Everything that was read from the addresses is read again where it shows. */
export const refresh = (...paths: string[]) =>
  Promise.all(paths.map(path => queryClient.invalidateQueries({ queryKey: [path] })));

/** The same without haste: it is read again when somebody comes back to it. */
export const outdate = (path: string) =>
  queryClient.invalidateQueries({ queryKey: [path], refetchType: 'none' });

interface ChangeOptions<Values, Saved> {
  /** With the `request_id` in its body, the server stores it once, however often somebody presses. */
  change: (values: Values, request_id: string) => Promise<{ data: Saved }>;
  /** The addresses whose lists show the record. */
  refreshes: string[];
  done: string;
  doneNote?: string | ((saved: Saved) => string) | undefined;
  /** What did not happen, when it was refused. */
  failed?: string | undefined;
  /** Says why it was refused; false leaves it to the server's words. */
  onRefused?: ((reason: string, status: number | undefined) => boolean) | undefined;
  onDone?: (saved: Saved) => void;
}

/** Stores something, says so, and lets every list show it. A refusal is told and changes nothing. */
export function useChange<Values, Saved = unknown>(options: ChangeOptions<Values, Saved>) {
  const { t } = useTexts();
  // It stays until an answer says that the change is stored: a refusal leaves it free on the server.
  const [requestId, setRequestId] = useState(newId);
  return useMutation({
    mutationFn: (values: Values) => options.change(values, requestId),
    onSuccess: async ({ data }) => {
      const { done, doneNote } = options;
      toastService.success(done, typeof doneNote === 'function' ? doneNote(data) : doneNote);
      options.onDone?.(data);
      setRequestId(newId());
      await refresh(...options.refreshes);
    },
    onError: async error => {
      const { message } = error;
      const status = error instanceof RequestError ? error.status : undefined;
      if (!options.onRefused?.(message, status))
        toastService.error(options.failed ?? t('common.error'), message);
      // The server holds something that the screen does not show yet.
      if (status === 409) await refresh(...options.refreshes);
      // It may have stored what it did not answer, and nobody shall write that down again.
      if (status === undefined) refresh(...options.refreshes);
    },
  });
}
