import { toastService } from '../notifications.ts';
import { apiConfig } from '../start/device.ts';
import { readStored } from '../storage.ts';
import { currentTexts } from '../texts/useTexts.ts';
import { currentSession, followStoredSession, suspendSession } from './session.ts';
import { withSmallPictures } from './smallPictures.ts';

/** What the server answers. */
interface Envelope<Data> {
  success: boolean;
  message: string;
  data: Data;
  pagination?: { totalPages: number; totalItems?: number; total?: number };
}

/** The server refused, or did not answer. The message is meant for the user. */
export class RequestError extends Error {
  /** None when no answer came, so that nobody knows whether the server has done it. */
  readonly status: number | undefined;
  /** What the server told beside the message. */
  readonly data: unknown;

  constructor(message: string, status?: number, data?: unknown) {
    super(message);
    this.status = status;
    this.data = data;
  }
}

interface Options {
  method?: 'GET' | 'POST' | 'PUT' | 'PATCH' | 'DELETE';
  /** Sent as JSON, unless it is a form. */
  body?: object;
  /** The server asks somebody else before it answers. */
  asksOutside?: boolean;
  /** The browser neither uses nor keeps a cached answer. */
  isUncached?: boolean;
}

/** Asks the server in the name of the signed-in user. */
export async function request<Data>(path: string, options: Options = {}): Promise<Envelope<Data>> {
  const session = currentSession();
  if (!session) throw new RequestError('No authentication token found');
  try {
    return await requestPublicly(path, options, { authorization: `Bearer ${session.token}` });
  } catch (error) {
    if (!(error instanceof RequestError && error.status === 401)) throw error;
    endSession(session.token);
    throw new RequestError(currentTexts().t('requests.sessionExpiredDesc'), 401);
  }
}

/** How long an answer may take, in milliseconds. Whoever waits longer has gone to look what is wrong. */
const PATIENCE = 20_000;
/** A picture may have a slow way to go. */
const PATIENCE_WITH_PICTURE = 60_000;
/** The server gives an outside service a minute, and then says so itself. */
const PATIENCE_WITH_OTHERS = 75_000;

function patienceFor({ body, asksOutside }: Options) {
  if (asksOutside) return PATIENCE_WITH_OTHERS;
  return body instanceof FormData ? PATIENCE_WITH_PICTURE : PATIENCE;
}

/** Asks in nobody's name, as before the sign-in, unless the headers say in whose. */
export async function requestPublicly<Data>(path: string, options: Options = {}, headers = {}) {
  const { method = 'GET', body } = options;
  const isForm = body instanceof FormData;
  const response = await fetch(apiConfig.apiUrl + path, {
    method,
    headers: { ...(body && !isForm && { 'content-type': 'application/json' }), ...headers },
    body: isForm ? await withSmallPictures(body) : JSON.stringify(body),
    cache: options.isUncached ? 'no-store' : 'default',
    signal: AbortSignal.timeout(patienceFor(options)),
  }).catch(failWithoutAnswer);
  return readAnswer<Data>(response);
}

function failWithoutAnswer(): never {
  throw new RequestError(currentTexts().t('requests.unreachable'));
}

/** What the server says of its own trouble helps nobody at the counter. That of a service behind it has another cure. */
const TECHNICAL = /^(Internal|Database|Error(?! remoto)|Failed|No fue posible) /;

async function readAnswer<Data>(response: Response): Promise<Envelope<Data>> {
  // Something in between may have answered with a page of its own, or the answer broke off.
  const answer: Envelope<Data> | undefined = await response.json().catch(() => undefined);
  if (response.ok && !answer) return failWithoutAnswer();
  if (response.ok && answer?.success) return answer;
  const { message = '' } = answer ?? {};
  const { t, explain } = currentTexts();
  const isTechnical = response.status >= 500 && TECHNICAL.test(message);
  const reason = !isTechnical && explain(message);
  throw new RequestError(reason || t('requests.failed'), response.status, answer?.data);
}

/** Several requests may find out that a session is over, the last of them when the next one has begun. */
function endSession(token: string) {
  if (currentSession()?.token !== token) return;
  // Another window may have changed the password, and hold the token that counts now.
  if (readStored('token') && followStoredSession()) return;
  const { t } = currentTexts();
  // A new page would take the message with it, and what somebody has typed.
  suspendSession();
  toastService.error(t('requests.sessionExpired'), t('requests.sessionExpiredDesc'));
}
