import type { Request, RequestHandler } from 'express';
import { settings } from '../config/settings.ts';
import { ForeignOriginError } from '../lib/errors.ts';

/** URL schemes under which the phone app serves the client. */
const APP_SCHEMES = ['lumidora:', 'vantiro:'];

/** Loopback and private networks. */
const LOCAL_HOST =
  /^(localhost|127\.0\.0\.1|\[::1\]|10(\.\d+){3}|172\.(1[6-9]|2\d|3[01])(\.\d+){2}|192\.168(\.\d+){2})$/;

const PREFLIGHT_HEADERS = {
  'Access-Control-Allow-Methods': 'GET,POST,PUT,PATCH,DELETE,OPTIONS',
  'Access-Control-Allow-Headers': 'Content-Type,Authorization,Accept,Origin,X-Requested-With',
};

/** CORS: allows the pages of this server, of devices in private networks and of configured origins. */
export const crossOrigin: RequestHandler = (request, response, next) => {
  const { origin } = request.headers;
  if (origin && !isAllowed(origin, request))
    throw new ForeignOriginError(`Origin not allowed by CORS: ${origin}`);

  response.vary('Origin').set('Access-Control-Allow-Credentials', 'true');
  if (origin) response.set('Access-Control-Allow-Origin', origin);
  if (request.method !== 'OPTIONS') return next();
  response.set(PREFLIGHT_HEADERS).status(204).end();
};

function isAllowed(origin: string, { host }: Request) {
  if (settings.clientOrigins.includes(origin.replace(/\/$/, ''))) return true;
  const url = URL.parse(origin);
  if (!url) return false;
  // Browsers send the header also for some requests of the same origin.
  return url.host === host || LOCAL_HOST.test(url.hostname) || APP_SCHEMES.includes(url.protocol);
}
