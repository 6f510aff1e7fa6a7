import type { RequestHandler } from 'express';
import helmet from 'helmet';

/**
 * Security headers without those that enforce HTTPS: in a local network the server uses plain HTTP, and the browser
 * would show an empty page.
 */
export const securityHeaders = helmet({
  strictTransportSecurity: false,
  crossOriginResourcePolicy: { policy: 'cross-origin' },
  contentSecurityPolicy: {
    directives: {
      upgradeInsecureRequests: null,
      // The client also connects to the servers of other devices, and shows their images.
      connectSrc: ['*'],
      imgSrc: ['*', 'data:', 'blob:'],
    },
  },
});

/** Keeps responses out of the browser's cache, where the next user of the device could read them without a sign-in. */
export const preventCaching: RequestHandler = (_request, response, next) => {
  response.set('Cache-Control', 'no-store');
  next();
};
