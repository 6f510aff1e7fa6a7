import type { RequestError } from '../session/api.ts';
import type { Translate } from '../texts/translator.ts';

/** Why the server has turned a request away. */
export type Refusal = Pick<RequestError, 'message' | 'data'>;

/** What became of a request, for good. */
export type Outcome =
  | { state: 'stored'; stored: object }
  | { state: 'refused'; refusal: Refusal }
  /** Nobody has refused it, so the money may lie in the drawer. */
  | { state: 'neverArrived' };

/** All that is known of a request. */
export type Fate =
  | { state: 'onItsWay' }
  /** The answer was lost, or somebody on the way has turned it away. */
  | { state: 'unknown'; refusal?: Refusal | undefined }
  | Outcome;

/** What somebody hears of it. That nothing is stored, and never will be, only the server's books can say. */
export type News =
  { news: 'stored'; stored: object } | { news: 'lost' | 'notStored'; refusal?: Refusal | undefined };

export const isOver = (fate: Fate): fate is Outcome => !['onItsWay', 'unknown'].includes(fate.state);

type NotStored = Exclude<Outcome, { state: 'stored' }>;

/** Whether nothing of it is stored, so that it can be sent anew. */
export const isNotStored = (fate: Fate): fate is NotStored => isOver(fate) && fate.state !== 'stored';

export const whyNotStored = (fate: NotStored, t: Translate): string =>
  fate.state === 'refused' ? fate.refusal.message : t('sent.notStored');

/** Moves a request on. What it has come to, nothing changes any more. */
export function follow(fate: Fate, heard: News): Fate {
  if (isOver(fate)) return fate;
  if (heard.news === 'stored') return { state: 'stored', stored: heard.stored };
  const refusal = heard.refusal ?? ('refusal' in fate ? fate.refusal : undefined);
  if (heard.news === 'lost') return { state: 'unknown', refusal };
  return refusal ? { state: 'refused', refusal } : { state: 'neverArrived' };
}
