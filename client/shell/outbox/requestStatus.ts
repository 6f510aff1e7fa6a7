import type { RequestError } from '../session/api.ts';
import type { Translate } from '../texts/translator.ts';

/** Reason of the server for refusing a request. */
export type Refusal = Pick<RequestError, 'message' | 'data'>;

/** Final status of a request. */
export type Outcome =
  | { state: 'stored'; stored: object }
  | { state: 'refused'; refusal: Refusal }
  /** Not refused by the server, so the cashier may already have taken the money. */
  | { state: 'neverArrived' };

/** Status of a request, stored with its entry in the outbox. */
export type RequestStatus =
  | { state: 'onItsWay' }
  /**
   * The response was lost, or a proxy refused the request. The obstacle is why the server stores nothing until an
   * administrator acts: its disk is full, or the company is inactive.
   */
  | { state: 'unknown'; refusal?: Refusal | undefined; obstacle?: string | undefined }
  | Outcome;

/** Result of one attempt to reach the server. `notStored` comes from the server's own records only, and is final. */
export type StatusUpdate =
  | { news: 'stored'; stored: object }
  | { news: 'notStored'; refusal?: Refusal | undefined }
  | { news: 'lost'; refusal?: Refusal | undefined; obstacle?: string | undefined };

export const isFinalStatus = (status: RequestStatus): status is Outcome =>
  !['onItsWay', 'unknown'].includes(status.state);

type NotStoredStatus = Exclude<Outcome, { state: 'stored' }>;

/** True if nothing was stored, so that the change can be sent again. */
export const isNotStored = (status: RequestStatus): status is NotStoredStatus =>
  isFinalStatus(status) && status.state !== 'stored';

export const explainNotStored = (status: NotStoredStatus, t: Translate): string =>
  status.state === 'refused' ? status.refusal.message : t('sent.notStored');

/** Explains a status that is not final yet: by the obstacle, or else by the general note. */
export function explainUnknown(
  status: RequestStatus,
  t: Translate,
  note: string = t('sent.unknown'),
): string {
  const obstacle = status.state === 'unknown' && status.obstacle;
  return obstacle ? `${obstacle.replace(/\.$/, '')}. ${t('sent.asking')}` : note;
}

/** State machine of a request: returns the status after an update. A final status never changes. */
export function nextStatus(status: RequestStatus, update: StatusUpdate): RequestStatus {
  if (isFinalStatus(status)) return status;
  if (update.news === 'stored') return { state: 'stored', stored: update.stored };
  const refusal = update.refusal ?? ('refusal' in status ? status.refusal : undefined);
  if (update.news === 'lost') return { state: 'unknown', refusal, obstacle: update.obstacle };
  return refusal ? { state: 'refused', refusal } : { state: 'neverArrived' };
}
