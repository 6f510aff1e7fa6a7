import { hashKey, useMutation } from '@tanstack/react-query';
import { useEffect, useRef, useState } from 'react';
import { toastService } from '../notifications.ts';
import { readAgain } from '../queryClient.ts';
import { whyNotStored } from '../sending/fate.ts';
import { send } from '../sending/sendOnce.ts';
import { forget, keep, newSent, useSent, type Wish } from '../sending/sent.ts';
import { useTexts } from '../texts/useTexts.ts';
import { leaveSubmitted } from '../ui/presses.ts';

/** Notifications and callbacks for the result of a mutation. */
interface ResultOptions<Done> {
  done: string;
  doneNote?: string | undefined | ((done: Done) => string);
  /** Title of the notification when the change was refused. */
  failed?: string | undefined;
  /** Shows the refusal itself and returns true; false shows the server's message in a notification. */
  onRefused?: ((reason: string) => boolean) | undefined;
  onDone?: (done: Done) => void;
  /** Called after the screens have been refreshed. */
  onShown?: (done: Done) => void;
}

interface OutboxMutationOptions<Values, Saved> extends ResultOptions<Saved> {
  /** The request to send. The server carries it out once, however often it arrives. */
  change: (values: Values) => Omit<Wish, 'title' | 'account'>;
  /** Describes the change in `OutboxNotice`: the name, the product, the amount. */
  title: string | ((values: Values) => string);
}

/** Runs a mutation, notifies the user, and refreshes all visible data. Ignores repeated calls while one is pending. */
export function useDeed<Values, Done>(deed: (values: Values) => Promise<Done>, result: ResultOptions<Done>) {
  const { t } = useTexts();
  // Needed because the button is disabled only at the next render.
  const [pendingKeys] = useState(() => new Set<string>());
  const mutation = useMutation({
    mutationFn: deed,
    onSuccess: data => {
      const { done, doneNote } = result;
      toastService.success(done, typeof doneNote === 'function' ? doneNote(data) : doneNote);
      leaveSubmitted();
      result.onDone?.(data);
    },
    onError: ({ message }) => {
      if (!result.onRefused?.(message)) toastService.error(result.failed ?? t('common.error'), message);
    },
    // Also after a refusal: it often means that the server has newer data than the screen.
    onSettled: (data, error, values) => {
      pendingKeys.delete(hashKey([values]));
      // Not returned: the mutation would stay pending until everything has been read again.
      readAgain().then(() => error || result.onShown?.(data as Done));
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

/** Ref to the current value of a component, for code that runs after an answer; undefined after unmounting. */
export function useStillHere<Value>(value: Value) {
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
export function useChange<Values = void, Saved = unknown>(options: OutboxMutationOptions<Values, Saved>) {
  const { t } = useTexts();
  const isMounted = useStillHere(true);
  const entryId = useRef<string>(undefined);
  const change = async (values: Values) => {
    const { title } = options;
    const request = { ...options.change(values), title: typeof title === 'function' ? title(values) : title };
    const entry = newSent(request);
    entryId.current = entry.id;
    keep(entry);
    const outcome = await send(entry);
    // Retried or dismissed in another window: this form could submit the change a second time.
    if (isMounted.current && !outcome) location.reload();
    if (!isMounted.current || !outcome) {
      readAgain();
      return new Promise<never>(() => {});
    }
    forget(entry);
    if (outcome.state === 'stored') return outcome.stored as Saved;
    throw new Error(whyNotStored(outcome, t));
  };
  const mutation = useDeed(change, options);
  /** True if the answer was lost. The user may then close the form, because `OutboxNotice` shows the result. */
  const isLost = useSent().some(({ id, fate }) => id === entryId.current && fate.state === 'unknown');
  return { ...mutation, isLost, sentId: entryId.current };
}
