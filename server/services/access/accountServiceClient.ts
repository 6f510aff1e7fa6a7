import { settings } from '../../config/settings.ts';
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

interface Asking {
  user_id: number;
  company_id: number;
}

/** Lets the account service make a link to a new password; gives nothing where there is no such account. */
export async function requestResetLink(account: string | null | undefined, user: Asking) {
  const { url, environment } = settings.accountService;
  if (!url || !account) return undefined;
  const path = `/api/registrations/${encodeURIComponent(account)}/password-reset`;
  const { response, text } = await post(url + path, {
    sendEmail: true,
    requestedBy: { source: 'lumidora_login', ...user },
    environment,
    source: 'lumidora-v2',
    sent_at: new Date().toISOString(),
  });
  const reply = parse(text);
  if (response.ok) return reply?.data ?? reply;
  const message = reply?.message ?? `The account service answered with status ${response.status}`;
  throw TELLING.test(message) ? new HttpError(400, message) : new Error(message);
}

async function post(url: string, body: object) {
  const { sharedToken, timeout } = settings.accountService;
  const credentials = { Authorization: `Bearer ${sharedToken}`, 'X-Admin-Ingest-Token': sharedToken };
  try {
    const response = await fetch(url, {
      method: 'POST',
      headers: { 'Content-Type': 'application/json', ...(sharedToken && credentials) },
      body: JSON.stringify(body),
      // The token is for this address alone.
      redirect: 'manual',
      signal: AbortSignal.timeout(timeout),
    });
    return { response, text: await response.text() };
  } catch (error) {
    // Thrown as it is, it would pass for a database that cannot be reached.
    throw new Error('The account service cannot be reached', { cause: error });
  }
}

function parse(text: string): Reply {
  try {
    return JSON.parse(text);
  } catch {
    return undefined;
  }
}
