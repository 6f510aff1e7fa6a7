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
