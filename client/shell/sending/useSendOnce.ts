import { useEffect, useRef } from 'react';
import { RequestError } from '../session/api.ts';
import { useTexts } from '../texts/useTexts.ts';
import { carryOut, leave } from './sendOnce.ts';
import { forget, keep, newSent, type Sent } from './sent.ts';

/** Like `request`, for what must not happen twice. */
export type SendOnce = <Data>(
  path: string,
  options: { method: 'POST' | 'PUT'; body: object },
) => Promise<{ data: Data }>;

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

/** Whoever has left meanwhile finds what became of it among what was sent. */
export function useSendOnce(title: string): SendOnce {
  const { t } = useTexts();
  const here = useStillHere(true);
  return async <Data>(path: string, options: Pick<Sent, 'method' | 'body'>) => {
    const sent = newSent({ path, title, ...options });
    keep(sent);
    const outcome = await carryOut(sent);
    if (!here.current) {
      leave(sent, outcome);
      return new Promise(() => {});
    }
    forget(sent);
    if (outcome.stored) return { data: outcome.stored as Data };
    throw new RequestError(outcome.refused ?? t('sent.notStored'), outcome.status);
  };
}
