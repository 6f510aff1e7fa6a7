import { settings } from '../../config/settings.ts';
import { callExternalService } from '../../lib/callExternalService.ts';
import { IntegrationError } from '../../lib/errors.ts';
import { basicAuthorization } from '../../utils/credentials.ts';
import { asJsonRecord, type JsonRecord } from '../../utils/input.ts';
import { buildRequestBody, normalizeStatus } from './nequiMessages.ts';

/** Queries Nequi for the status of a payment. */
export async function validatePayment(payment: JsonRecord) {
  requireConfiguration();
  const token = await getAccessToken();
  const { environment, apiBaseUrl, statusPath, apiKey, timeout } = settings.nequi;
  const { ok, status, body } = await callExternalService(apiBaseUrl + statusPath, {
    method: 'POST',
    headers: {
      'Content-Type': 'application/json',
      Accept: 'application/json',
      Authorization: `Bearer ${token}`,
      'x-api-key': apiKey,
    },
    body: buildRequestBody(payment),
    timeout,
  });
  const raw = body === '' ? null : body;
  if (!ok) {
    // The token may have expired during the machine's sleep mode, in which the monotonic clock stops.
    if (isCredentialRefused(status)) cachedToken = NO_TOKEN;
    // Hides the response, because gateways often repeat the refused key.
    const details = isCredentialRefused(status) ? null : raw;
    throw new IntegrationError(statusForClient(status), 'Nequi no pudo validar el estado del pago.', details);
  }
  return { provider: 'nequi', environment, status: normalizeStatus(raw), raw };
}

function requireConfiguration() {
  const { clientId, clientSecret, apiKey } = settings.nequi;
  const values = { NEQUI_CLIENT_ID: clientId, NEQUI_CLIENT_SECRET: clientSecret, NEQUI_API_KEY: apiKey };
  const missing = Object.entries(values).filter(([, value]) => !value);
  if (missing.length === 0) return;
  const names = missing.map(([name]) => name).join(', ');
  throw new IntegrationError(500, `Faltan variables Nequi: ${names}`);
}

const isCredentialRefused = (status: number) => status === 401 || status === 403;

/** A refused key becomes a 502: the client would take a 401 for its own session and sign the user out. */
const statusForClient = (status: number) => (status < 400 || isCredentialRefused(status) ? 502 : status);

/** Initial value of the token cache, which all companies share: the server has one Nequi account. */
const NO_TOKEN = { accessToken: '', expiresAt: Number.NEGATIVE_INFINITY };
let cachedToken = NO_TOKEN;

async function getAccessToken(): Promise<string> {
  const now = performance.now();
  if (cachedToken.expiresAt - now > 30_000) return cachedToken.accessToken;
  const { authUrl, clientId, clientSecret, timeout } = settings.nequi;
  const { ok, status, body } = await callExternalService(authUrl, {
    method: 'POST',
    headers: {
      'Content-Type': 'application/x-www-form-urlencoded',
      Authorization: basicAuthorization(clientId, clientSecret),
    },
    body: new URLSearchParams({ grant_type: 'client_credentials' }),
    timeout,
  });
  // The response is not passed on, because it may contain a token.
  if (!ok) throw new IntegrationError(statusForClient(status), 'Nequi rechazo la autenticacion OAuth.');
  const reply = asJsonRecord(body);
  const accessToken = reply.access_token ?? reply.accessToken ?? reply.token;
  if (!isToken(accessToken)) throw new IntegrationError(502, 'Nequi no devolvio access_token.');
  const lifetime = Number(reply.expires_in ?? reply.expiresIn ?? 300) || 300;
  cachedToken = { accessToken, expiresAt: now + Math.max(lifetime - 20, 60) * 1000 };
  return accessToken;
}

/** Checked here, because the error for an invalid header value would reveal the token. */
const isToken = (value: unknown): value is string => typeof value === 'string' && /^[!-~]+$/.test(value);
