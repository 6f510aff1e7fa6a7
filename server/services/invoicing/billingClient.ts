import { settings } from '../../config/settings.ts';
import { callExternalService, type NoResponseError } from '../../lib/callExternalService.ts';
import { IntegrationError } from '../../lib/errors.ts';
import { asJsonRecord } from '../../utils/input.ts';

/** Any error in the communication with the billing service. */
export class DianBillingError extends IntegrationError {
  override readonly name = 'DianBillingError';
  /** True if the billing service has certainly not carried out the request. */
  readonly isRefusal: boolean;
  /** True if the request may have reached the billing service. */
  readonly mayHaveArrived: boolean;

  constructor(
    message: string,
    status = 500,
    { details = null as unknown, isRefusal = true, mayHaveArrived = true } = {},
  ) {
    super(status, message, details);
    this.isRefusal = isRefusal;
    this.mayHaveArrived = mayHaveArrived;
  }
}

interface RequestOptions {
  method?: 'POST' | 'PUT';
  /** API key of a company. Without it, the request uses the server's admin key. */
  apiKey?: string | null;
  body?: object;
  headers?: Record<string, string>;
  /** Keeps the response out of error details, because it may contain a key. */
  isConfidential?: boolean;
}

/** HTTP client of the billing service. All requests to it go through here. */
export async function callBillingApi(
  path: string,
  { apiKey, headers, isConfidential, ...call }: RequestOptions,
) {
  const key: Record<string, string> =
    apiKey === undefined ? { 'X-Admin-Key': requireAdminKey() } : { 'X-API-Key': apiKey ?? '' };
  const isJson = call.body && !(call.body instanceof FormData);
  const { ok, status, body } = await callExternalService(requireBillingUrl() + path, {
    ...call,
    headers: { ...key, ...(isJson && { 'Content-Type': 'application/json' }), ...headers },
    timeout: settings.dianBilling.timeout,
  }).catch(throwNoAnswerError);
  const reply = body || null;
  if (ok) return reply;
  throw billingErrorOf(status, reply, isConfidential);
}

function requireAdminKey(): string {
  const { adminKey } = settings.dianBilling;
  if (adminKey) return adminKey;
  throw new DianBillingError('Falta configurar DIAN_BILLING_ADMIN_KEY en el backend principal.');
}

export function requireBillingUrl(): string {
  const { url, isStandIn } = settings.dianBilling;
  if (isStandIn) throw new DianBillingError('El servidor está en modo de práctica: nada llega a la DIAN.');
  if (url) return url;
  throw new DianBillingError('Falta configurar DIAN_BILLING_API_URL en el backend principal.');
}

function throwNoAnswerError({ message: reason, mayHaveArrived }: NoResponseError): never {
  console.error('The billing service did not answer:', reason);
  const message = 'El servicio de facturación electrónica no respondió. Intenta de nuevo en unos minutos.';
  throw new DianBillingError(message, 500, { isRefusal: false, mayHaveArrived });
}

/** Statuses after which the request may still have been carried out. A 404 may come from a proxy before the service. */
const AMBIGUOUS_STATUSES = [404, 408, 409, 429];

function billingErrorOf(status: number, reply: unknown, isConfidential = false) {
  // Becomes a 502 below: the client would take a forwarded 401 or 403 for its own session and sign the user out.
  const isAboutKey = status === 401 || status === 403;
  const isRefusal = status >= 400 && status < 500 && !AMBIGUOUS_STATUSES.includes(status);
  return new DianBillingError(
    messageIn(reply) ?? `Error remoto DIAN (${status})`,
    isAboutKey || status < 400 ? 502 : status,
    { details: isConfidential || isAboutKey ? null : reply, isRefusal },
  );
}

/**
 * Messages in a response, for the user. Errors may be objects, whose texts the client finds. Ignores HTML pages, which come
 * from a proxy before the service.
 */
export function messagesIn(reply: unknown): unknown[] {
  if (typeof reply === 'string') return reply.includes('<') || !reply.trim() ? [] : [reply.trim()];
  const { message, error, errors, status_message, status_description } = {
    ...documentIn(reply),
    ...asJsonRecord(reply),
  };
  const texts: unknown[] = [message, error, errors, status_message, status_description].flat();
  return texts.filter(text => text && (typeof text === 'string' || typeof text === 'object'));
}

/** The first message in a response that is a text. */
export const messageIn = (reply: unknown) => messagesIn(reply).find(message => typeof message === 'string');

/** Throws if a response with a successful HTTP status contains `success: false`. */
export function requireSuccess(reply: unknown, isConfidential?: boolean): unknown {
  if (asJsonRecord(reply).success !== false) return reply;
  throw billingErrorOf(422, reply, isConfidential);
}

const NOT_UNDERSTOOD = 'El servicio de facturación dio una respuesta que no se entiende. Consulta el estado.';

/** Message in a response that contains no document status, or a default text. */
export const explanationIn = (reply: unknown) => messageIn(reply) ?? NOT_UNDERSTOOD;

/** Throws if all values are undefined: such a response does not tell the status of the document. */
export function requireUnderstood(reply: unknown, ...values: unknown[]) {
  if (values.some(value => value !== undefined)) return;
  throw new DianBillingError(explanationIn(reply), 502, { isRefusal: false });
}

/** The members of a response that describe the document. */
export function documentIn(reply: unknown): Record<string, unknown> {
  const { data, document } = asJsonRecord(reply);
  return asJsonRecord(asJsonRecord(data).document ?? data ?? document ?? reply);
}

/** Status of the document in a response, in upper case. Undefined if the response contains none. */
export function statusIn(reply: unknown): string | undefined {
  const { status } = documentIn(reply);
  // A numeric status is the HTTP status of the response.
  const isWord = typeof status === 'string' && /[a-z]/i.test(status);
  return isWord ? status.trim().toUpperCase().slice(0, 30) : undefined;
}
