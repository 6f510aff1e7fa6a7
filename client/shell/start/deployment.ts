import { desktop } from './desktop.ts';

/** The desktop shell shows the page of the machine's own server, which is to it what a phone's server is to the phone. */
const isOnDesktop = desktop() !== undefined && ['localhost', '127.0.0.1'].includes(location.hostname);

/** The settings that tell the builds of the client apart; vite.config.ts holds their values. */
export const deployment: Record<'mode' | 'serverAddress' | 'versionEndpoint' | 'pairingKeyHash', string> = {
  /** "web" on a web host, empty on a phone. */
  mode: isOnDesktop ? '' : import.meta.env.DEPLOYMENT_MODE,
  /** The server to ask; empty means the one that served the page. */
  serverAddress: isOnDesktop ? location.origin : import.meta.env.SERVER_ADDRESS,
  /** Where to ask for the newest version before the own server; may be empty. */
  versionEndpoint: import.meta.env.VERSION_ENDPOINT,
  /** The SHA-256 of the key with which an administrator points a device at a remote server; may be empty. */
  pairingKeyHash: import.meta.env.PAIRING_KEY_SHA256,
};
