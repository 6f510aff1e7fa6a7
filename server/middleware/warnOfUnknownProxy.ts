import type { RequestHandler } from 'express';
import { settings } from '../config/settings.ts';

let hasWarned = false;

/** Warns once of a local proxy that is not configured: all its clients share one limit of wrong passwords. */
export const warnOfUnknownProxy: RequestHandler = ({ headers, socket }, _response, next) => {
  const isLocal = socket.remoteAddress === socket.localAddress;
  if (!hasWarned && isLocal && headers['x-forwarded-for'] && settings.trustedProxies.length === 0) {
    hasWarned = true;
    const address = socket.remoteAddress?.replace('::ffff:', '');
    console.error(`Set TRUSTED_PROXIES=${address}: all behind this proxy share one limit of wrong passwords`);
  }
  next();
};
