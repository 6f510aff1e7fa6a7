import { settings } from '../../config/settings.ts';
import { askOutside } from '../../lib/askOutside.ts';
import { HttpError } from '../../lib/errors.ts';

interface ResetLink {
  resetUrl?: string;
  /** False when the link was made but not sent. */
  emailSent?: boolean;
  expiresAt?: string;
  resetExpiresAt?: string;
}

type Reply = (ResetLink & { data?: ResetLink; message?: string }) | undefined;

/** Refusals that tell the user what to do. */
const TELLING = /required|valid email|not linked/;

/** A number or a name. A path, such as "..", would lead to another address of the service, with its token. */
const ACCOUNT = /^[\p{L}\p{N}][\p{L}\p{N} @._-]*$/u;

interface Asking {
  user_id: number;
  company_id: number;
}

/** Where the service makes links for an account; none without its address or without such an account. */
export function resetAddressOf(account: string): string | undefined {
  const { url } = settings.accountService;
  if (!url || !ACCOUNT.test(account)) return undefined;
  return `${url}/api/registrations/${encodeURIComponent(account)}/password-reset`;
}

/** Lets the account service make a link to a new password. */
export async function requestResetLink(address: string, user: Asking) {
  const { ok, status, body } = await post(address, {
    sendEmail: true,
    requestedBy: { source: 'lumidora_login', ...user },
    environment: settings.accountService.environment,
    source: 'lumidora-v2',
    sent_at: new Date().toISOString(),
  });
  const reply = typeof body === 'object' ? (body as Reply) : undefined;
  if (ok) return reply?.data ?? reply;
  const message = reply?.message ?? `The account service answered with status ${status}`;
  throw TELLING.test(message) ? new HttpError(400, message) : new Error(message);
}

function post(url: string, body: object) {
  const { sharedToken, timeout } = settings.accountService;
  const credentials = { Authorization: `Bearer ${sharedToken}`, 'X-Admin-Ingest-Token': sharedToken };
  const headers = { 'Content-Type': 'application/json', ...(sharedToken && credentials) };
  return askOutside(url, { method: 'POST', headers, body, timeout });
}
