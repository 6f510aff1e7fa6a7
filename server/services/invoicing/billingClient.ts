import { settings } from '../../config/settings.ts';
import { askOutside, type NoAnswer } from '../../lib/askOutside.ts';
import { IntegrationError } from '../../lib/errors.ts';
import { recordOf } from '../../utils/input.ts';

/** Whatever goes wrong with the billing service. */
export class DianBillingError extends IntegrationError {
  override readonly name = 'DianBillingError';
  /** Whether it is certain that the billing service has not done what it was asked. */
  readonly isRefusal: boolean;
  /** Whether it may have got what it was asked. */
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

interface Call {
  method?: 'POST' | 'PUT';
  /** The key of a company; without it the server asks with its own. */
  apiKey?: string | null;
  body?: object;
  headers?: Record<string, string>;
  /** The answer may hold a key, so that nobody gets to see it when it is a refusal. */
  isConfidential?: boolean;
}

/** The only road to the billing service. */
export async function askBilling(path: string, { apiKey, headers, isConfidential, ...call }: Call) {
  const key: Record<string, string> =
    apiKey === undefined ? { 'X-Admin-Key': requireAdminKey() } : { 'X-API-Key': apiKey ?? '' };
  const isJson = call.body && !(call.body instanceof FormData);
  const { ok, status, body } = await askOutside(requireBillingUrl() + path, {
    ...call,
    headers: { ...key, ...(isJson && { 'Content-Type': 'application/json' }), ...headers },
    timeout: settings.dianBilling.timeout,
  }).catch(noAnswer);
  const reply = body || null;
  if (ok) return reply;
  throw refusalOf(status, reply, isConfidential);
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

function noAnswer({ message: reason, mayHaveArrived }: NoAnswer): never {
  console.error('The billing service did not answer:', reason);
  const message = 'El servicio de facturación electrónica no respondió. Intenta de nuevo en unos minutos.';
  throw new DianBillingError(message, 500, { isRefusal: false, mayHaveArrived });
}

/** These leave open whether the service has done its work; a 404 may come from something before it. */
const UNCLEAR = [404, 408, 409, 429];

function refusalOf(status: number, reply: unknown, isConfidential = false) {
  // Passed on as it is, a refused key would sign the user out of this server.
  const isAboutKey = status === 401 || status === 403;
  const isRefusal = status >= 400 && status < 500 && !UNCLEAR.includes(status);
  return new DianBillingError(
    messageIn(reply) ?? `Error remoto DIAN (${status})`,
    isAboutKey || status < 400 ? 502 : status,
    { details: isConfidential || isAboutKey ? null : reply, isRefusal },
  );
}

/** What an answer says to people. A page that something before the service has sent is none. */
export function messageIn(reply: unknown): string | undefined {
  if (typeof reply === 'string') return reply.includes('<') ? undefined : reply.trim() || undefined;
  const { message, error, errors } = { ...answerOf(reply), ...recordOf(reply) };
  const texts: unknown[] = [message, error, errors].flat();
  return texts.find(text => typeof text === 'string' && text !== '') as string | undefined;
}

/** An answer that went well can still say "no". */
export function requireDone(reply: unknown, isConfidential?: boolean): unknown {
  if (recordOf(reply).success !== false) return reply;
  throw refusalOf(422, reply, isConfidential);
}

const NOT_UNDERSTOOD = 'El servicio de facturación dio una respuesta que no se entiende. Consulta el estado.';

/** What an answer says that does not tell what has become of a document. */
export const explanationIn = (reply: unknown) => messageIn(reply) ?? NOT_UNDERSTOOD;

/** An answer without any of these leaves open what has become of the document. */
export function requireUnderstood(reply: unknown, ...values: unknown[]) {
  if (values.some(value => value !== undefined)) return;
  throw new DianBillingError(explanationIn(reply), 502, { isRefusal: false });
}

/** What an answer says of a document; nothing when it says nothing. */
export function answerOf(reply: unknown): Record<string, unknown> {
  const { data, document } = recordOf(reply);
  return recordOf(recordOf(data).document ?? data ?? document ?? reply);
}

/** The word for what has become of a document; nothing when an answer has none. */
export function stateIn(reply: unknown): string | undefined {
  const { status } = answerOf(reply);
  // A number is that of the answer itself.
  const isWord = typeof status === 'string' && /[a-z]/i.test(status);
  return isWord ? status.trim().toUpperCase().slice(0, 30) : undefined;
}
