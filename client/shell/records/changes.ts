import { hashKey, useMutation } from '@tanstack/react-query';
import { useEffect, useRef, useState } from 'react';
import { toastService } from '../notifications.ts';
import { readAgain } from '../queryClient.ts';
import { whyNotStored } from '../sending/fate.ts';
import { send } from '../sending/sendOnce.ts';
import { forget, keep, newSent, useSent, type Wish } from '../sending/sent.ts';
import { useTexts } from '../texts/useTexts.ts';
import { leaveSubmitted } from '../ui/presses.ts';

/** What is told of something that was done, or refused. */
interface Words<Done> {
  done: string;
  doneNote?: string | undefined | ((done: Done) => string);
  /** What did not happen, when it was refused. */
  failed?: string | undefined;
  /** Says why it was refused; false leaves it to the server's words. */
  onRefused?: ((reason: string) => boolean) | undefined;
  onDone?: (done: Done) => void;
  /** By then the screens show it. */
  onShown?: (done: Done) => void;
}

interface ChangeOptions<Values, Saved> extends Words<Saved> {
  /** What the server is asked for. It is carried out once, however often it arrives. */
  change: (values: Values) => Omit<Wish, 'title' | 'account'>;
  /** What it is about, for whoever reads later what became of it: the name, the product, the amount. */
  title: string | ((values: Values) => string);
}

/**
 * Does something, says how it went, and lets every screen show it. A refusal changes nothing, and what is under way is
 * not begun again.
 */
export function useDeed<Values, Done>(deed: (values: Values) => Promise<Done>, words: Words<Done>) {
  const { t } = useTexts();
  // The button learns later that it has to wait.
  const [underWay] = useState(() => new Set<string>());
  const doing = useMutation({
    mutationFn: deed,
    onSuccess: data => {
      const { done, doneNote } = words;
      toastService.success(done, typeof doneNote === 'function' ? doneNote(data) : doneNote);
      leaveSubmitted();
      words.onDone?.(data);
    },
    onError: ({ message }) => {
      if (!words.onRefused?.(message)) toastService.error(words.failed ?? t('common.error'), message);
    },
    // Also after a refusal: the server holds something that the screen does not show yet.
    onSettled: (data, error, values) => {
      underWay.delete(hashKey([values]));
      // Nobody waits for it to do the next thing.
      readAgain().then(() => error || words.onShown?.(data as Done));
    },
  });
  const begin: typeof doing.mutate = (...wanted) => {
    const name = hashKey([wanted[0]]);
    if (underWay.has(name)) return;
    underWay.add(name);
    doing.mutate(...wanted);
  };
  return { ...doing, mutate: begin };
}

/** What a component shows by the time when an answer comes; nothing once somebody has left it. */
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
 * Changes something on the server, once. Whoever leaves before the server has told what became of it finds that among what
 * was sent.
 */
export function useChange<Values = void, Saved = unknown>(options: ChangeOptions<Values, Saved>) {
  const { t } = useTexts();
  const here = useStillHere(true);
  const current = useRef<string>(undefined);
  const change = async (values: Values) => {
    const { title } = options;
    const wish = { ...options.change(values), title: typeof title === 'function' ? title(values) : title };
    const sent = newSent(wish);
    current.current = sent.id;
    keep(sent);
    const outcome = await send(sent);
    // Its form would have it entered twice.
    if (here.current && !outcome) location.reload();
    if (!here.current || !outcome) {
      readAgain();
      return new Promise<never>(() => {});
    }
    forget(sent);
    if (outcome.state === 'stored') return outcome.stored as Saved;
    throw new Error(whyNotStored(outcome, t));
  };
  const changing = useDeed(change, options);
  /** Nobody has to wait for an answer that was lost: what was sent stays in sight. */
  const isLost = useSent().some(({ id, fate }) => id === current.current && fate.state === 'unknown');
  return { ...changing, isLost, sentId: current.current };
}
