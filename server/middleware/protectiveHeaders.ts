import helmet from 'helmet';

/**
 * The usual protective headers, as far as they suit plain http on a shop's own network: a browser that was
 * told to use https would show an empty page.
 */
export const protectiveHeaders = helmet({
  strictTransportSecurity: false,
  crossOriginResourcePolicy: { policy: 'cross-origin' },
  contentSecurityPolicy: {
    directives: {
      upgradeInsecureRequests: null,
      // The client also works with the servers of other devices, and shows their pictures.
      connectSrc: ['*'],
      imgSrc: ['*', 'data:', 'blob:'],
    },
  },
});
