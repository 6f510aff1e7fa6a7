import type { RequestHandler } from 'express';
import { settings } from '../config/settings.ts';

let isTold = false;

/** Tells once of a proxy on this machine that the settings do not name: a stranger could close the sign-in to all behind it. */
export const noticeProxy: RequestHandler = ({ headers, socket }, _response, next) => {
  const isHere = socket.remoteAddress === socket.localAddress;
  if (!isTold && isHere && headers['x-forwarded-for'] && settings.trustedProxies.length === 0) {
    isTold = true;
    const address = socket.remoteAddress?.replace('::ffff:', '');
    console.error(`Set TRUSTED_PROXIES=${address}: all behind this proxy share one limit of wrong passwords`);
  }
  next();
};
