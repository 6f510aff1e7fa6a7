import { settings } from '../../config/settings.ts';
import { callExternalService } from '../../lib/callExternalService.ts';
import { HttpError } from '../../lib/errors.ts';

interface ResetLink {
  resetUrl?: string;
  /** False if the link was created but not sent. */
  emailSent?: boolean;
  expiresAt?: string;
  resetExpiresAt?: string;
}

type Reply = (ResetLink & { data?: ResetLink; message?: string }) | undefined;

/** Error messages that the user can act on. Others are not passed on. */
const USER_ERROR_PATTERN = /required|valid email|not linked/;

/** Valid account ids. A path such as ".." would send the token to another endpoint of the service. */
const ACCOUNT_PATTERN = /^[\p{L}\p{N}][\p{L}\p{N} @._-]*$/u;

interface Requester {
  user_id: number;
  company_id: number;
}

/**
 * Endpoint that creates password reset links for an account, if the service is configured and the account id is valid.
 */
export function passwordResetUrlOf(account: string): string | undefined {
  const { url } = settings.accountService;
  if (!url || !ACCOUNT_PATTERN.test(account)) return undefined;
  return `${url}/api/registrations/${encodeURIComponent(account)}/password-reset`;
}

/** Requests a password reset link from the account service. */
export async function requestResetLink(address: string, user: Requester) {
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
  throw USER_ERROR_PATTERN.test(message) ? new HttpError(400, message) : new Error(message);
}

function post(url: string, body: object) {
  const { sharedToken, timeout } = settings.accountService;
  const credentials = { Authorization: `Bearer ${sharedToken}`, 'X-Admin-Ingest-Token': sharedToken };
  const headers = { 'Content-Type': 'application/json', ...(sharedToken && credentials) };
  return callExternalService(url, { method: 'POST', headers, body, timeout });
}
