import { getDesktopBridge } from './desktopBridge.ts';

/**
 * True if the desktop shell shows its machine's own server. The client then works as on a phone with its own server.
 */
const isOnDesktop =
  getDesktopBridge() !== undefined && ['localhost', '127.0.0.1'].includes(location.hostname);

/** Build settings of the client; their values are in vite.config.ts. */
export const deployment: Record<'mode' | 'serverAddress' | 'versionEndpoint' | 'pairingKeyHash', string> = {
  /** "web" on a web host, empty on a phone. */
  mode: isOnDesktop ? '' : import.meta.env.DEPLOYMENT_MODE,
  /** Address of the server; empty means the one that served the page. */
  serverAddress: isOnDesktop ? location.origin : import.meta.env.SERVER_ADDRESS,
  /** Address of the central version service, which is asked before the shop's server; may be empty. */
  versionEndpoint: import.meta.env.VERSION_ENDPOINT,
  /** SHA-256 of the key with which an administrator connects a device to a remote server; may be empty. */
  pairingKeyHash: import.meta.env.PAIRING_KEY_SHA256,
};
