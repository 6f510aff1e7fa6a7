import { hashKey, useMutation } from '@tanstack/react-query';
import { useEffect, useRef, useState } from 'react';
import { toastService } from '../notifications.ts';
import { invalidateQueries } from '../queryClient.ts';
import type { QueryState } from '../records/lists.ts';
import { useTexts } from '../texts/useTexts.ts';
import { moveFocusAfterSubmit } from '../ui/guardPresses.ts';
import {
  type ChangeRequest,
  createEntry,
  removeEntry,
  storeEntry,
  useOutboxEntries,
} from './outboxEntries.ts';
import { explainNotStored, explainUnknown } from './requestStatus.ts';
import { sendEntry } from './sendEntry.ts';

/** Notifications and callbacks for the result of a mutation. */
interface ResultOptions<Done> {
  done: string;
  doneNote?: string | undefined | ((done: Done) => string);
  /** Title of the notification when the change was refused. */
  failed?: string | undefined;
  /** Shows the refusal itself and returns true; false shows the server's message in a notification. */
  onRefused?: ((reason: string) => boolean) | undefined;
  /** Snapshot on which the user has decided. Read again after a refusal, because it may be outdated. */
  snapshot?: Pick<QueryState<unknown>, 'refetch'>;
  onDone?: (done: Done) => void;
  /** Called after the screens have been refreshed. */
  onShown?: (done: Done) => void;
}

interface OutboxMutationOptions<Values, Saved> extends ResultOptions<Saved> {
  /** The request to send. The server carries it out once, however often it arrives. */
  change: (values: Values) => Omit<ChangeRequest, 'title' | 'account'>;
  /** Describes the change in `OutboxNotice`: the name, the product, the amount. */
  title: string | ((values: Values) => string);
}

/** Runs a mutation, notifies the user, and refreshes all visible data. Ignores repeated calls while one is pending. */
export function useNotifyingMutation<Values, Done>(
  mutationFn: (values: Values) => Promise<Done>,
  result: ResultOptions<Done>,
) {
  const { t } = useTexts();
  // Needed because the button is disabled only at the next render.
  const [pendingKeys] = useState(() => new Set<string>());
  const mutation = useMutation({
    mutationFn,
    onSuccess: data => {
      const { done, doneNote } = result;
      toastService.success(done, typeof doneNote === 'function' ? doneNote(data) : doneNote);
      moveFocusAfterSubmit();
      result.onDone?.(data);
    },
    onError: ({ message }) => {
      result.snapshot?.refetch();
      if (!result.onRefused?.(message)) toastService.error(result.failed ?? t('common.error'), message);
    },
    // Also after a refusal: it often means that the server has newer data than the screen.
    onSettled: (data, error, values) => {
      pendingKeys.delete(hashKey([values]));
      // Not returned: the mutation would stay pending until everything has been read again.
      invalidateQueries().then(() => error || result.onShown?.(data as Done));
    },
  });
  const mutate: typeof mutation.mutate = (...args) => {
    const name = hashKey([args[0]]);
    if (pendingKeys.has(name)) return;
    pendingKeys.add(name);
    mutation.mutate(...args);
  };
  return { ...mutation, mutate };
}

/** Ref to the current value of a component, for code that runs after a response; undefined after unmounting. */
export function useMountedRef<Value>(value: Value) {
  const latest = useRef<Value>(undefined);
  useEffect(() => {
    latest.current = value;
    return () => {
      latest.current = undefined;
    };
  });
  return latest;
}

/**
 * Sends a change through the outbox, so that the server carries it out once. If the user leaves early, `OutboxNotice`
 * shows the result.
 */
export function useOutboxMutation<Values = void, Saved = unknown>(
  options: OutboxMutationOptions<Values, Saved>,
) {
  const { t } = useTexts();
  const isMounted = useMountedRef(true);
  const entryId = useRef<string>(undefined);
  const change = async (values: Values) => {
    const { title } = options;
    const request = { ...options.change(values), title: typeof title === 'function' ? title(values) : title };
    const entry = createEntry(request);
    entryId.current = entry.id;
    storeEntry(entry);
    const outcome = await sendEntry(entry);
    // Retried or dismissed in another window: this form could submit the change a second time.
    if (isMounted.current && !outcome) location.reload();
    if (!isMounted.current || !outcome) {
      invalidateQueries();
      return new Promise<never>(() => {});
    }
    removeEntry(entry);
    if (outcome.state === 'stored') return outcome.stored as Saved;
    throw new Error(explainNotStored(outcome, t));
  };
  const mutation = useNotifyingMutation(change, options);
  const unknown = useOutboxEntries().find(
    ({ id, fate }) => id === entryId.current && fate.state === 'unknown',
  );
  return { ...mutation, lostNote: unknown && explainUnknown(unknown.fate, t), sentId: entryId.current };
}
