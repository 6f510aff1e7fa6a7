import { readStored, store } from '../storage.ts';
import { deployment } from './deployment.ts';

// A device works with the server of another device, with its own, or with the host that served the page.

const SERVER_ADDRESS_KEY = 'lumidora:workspaceServerBaseUrl';
const ROLE_KEY = 'lumidora:deploymentMode';
const SERVER_ENABLED_KEY = 'lumidora:localServerEnabled';
const SETUP_PENDING_KEY = 'lumidora:localServerSetupPending';
const COMPANY_CREATED_KEY = 'lumidora:localCompanyCreated';
const NO_SESSION = { token: null, user: null };

export type ConnectionMode = 'local_server' | 'web_remote' | 'network_worker' | 'front_only';

const withoutApiPath = (address: string) => address.replace(/\/$/, '').replace(/\/api$/, '');

/** "192.168.1.5:3000/" becomes "http://192.168.1.5:3000". */
export function normalizeServerUrl(text: string): string {
  const address = text.trim();
  if (!address) return '';
  return withoutApiPath(/^https?:\/\//i.test(address) ? address : `http://${address}`);
}

/** True if the address belongs to the device that uses it. */
export function isLoopbackServerUrl(address: string): boolean {
  try {
    return ['localhost', '127.0.0.1', '[::1]'].includes(new URL(address).hostname);
  } catch {
    return false;
  }
}

/**
 * True on another device that got the client from a phone. The phone's own address would lead that device to itself.
 */
const isGuestOfPhone = () =>
  isLoopbackServerUrl(deployment.serverAddress) &&
  /^https?:$/.test(location.protocol) &&
  !isLoopbackServerUrl(location.href);

const build = isGuestOfPhone() ? { mode: 'web', serverAddress: '' } : deployment;

export const isWebDeployment = () => ['web', 'saas'].includes(build.mode.toLowerCase());

const hasRemoteBuildTimeServer = () =>
  build.serverAddress !== '' && !isLoopbackServerUrl(build.serverAddress);

const isMarkedAsLocalServer = () =>
  readStored(ROLE_KEY) === 'local_server' ||
  readStored(SETUP_PENDING_KEY) === '1' ||
  readStored(COMPANY_CREATED_KEY) === '1';

/** Address of another device's server. On a device with its own server, a stored address of itself is removed. */
function readStoredWorkspaceServerUrl(): string {
  if (isWebDeployment()) return '';
  const address = readStored(SERVER_ADDRESS_KEY) ?? '';
  if (!address || !isMarkedAsLocalServer() || !isLoopbackServerUrl(address)) return address;
  store(SERVER_ADDRESS_KEY, null);
  return '';
}

const isNetworkWorkerMode = () => !hasRemoteBuildTimeServer() && readStoredWorkspaceServerUrl() !== '';

/** True if this device runs its own server. */
export function isLocalServerMode(): boolean {
  if (isWebDeployment() || hasRemoteBuildTimeServer() || readStoredWorkspaceServerUrl()) return false;
  return readStored(SETUP_PENDING_KEY) === '1' || readStored(COMPANY_CREATED_KEY) === '1';
}

/** True if the page uses the server on the same device, as a phone does until it is connected to another device. */
export const asksOwnServer = () => isLoopbackServerUrl(build.serverAddress) && !hasJoinedAnotherServer();

/** True if the screens need a server that may still be starting. */
export const needsServerReadinessCheck = () =>
  isWebDeployment() || build.serverAddress !== '' || isNetworkWorkerMode() || isLocalServerMode();

export function getConnectionMode(): ConnectionMode {
  if (isLocalServerMode() || asksOwnServer()) return 'local_server';
  if (isWebDeployment() || build.serverAddress !== '') return 'web_remote';
  return isNetworkWorkerMode() ? 'network_worker' : 'front_only';
}

/** Throws when storage fails, unlike `store()`, so that the device does not seem to have changed. Keeps the order. */
function writeValues(values: Record<string, string | null>) {
  for (const [key, value] of Object.entries(values)) {
    if (value === null) localStorage.removeItem(key);
    else localStorage.setItem(key, value);
  }
}

// `COMPANY_CREATED_KEY` stays: a device that comes back from another server finds its own company again.
const NO_OWN_SERVER = { [SERVER_ENABLED_KEY]: null, [SETUP_PENDING_KEY]: null };

// Callers reload the page after changing the role, because `apiConfig` is determined only once.

export function connectToWorkspaceServer(address: string): string {
  const server = normalizeServerUrl(address);
  if (!server) throw new Error('Server URL is required');
  writeValues({
    [SERVER_ADDRESS_KEY]: server,
    [ROLE_KEY]: 'network_worker',
    ...NO_OWN_SERVER,
    ...NO_SESSION,
  });
  return server;
}

export const resetToFrontOnlyMode = () =>
  writeValues({ [SERVER_ADDRESS_KEY]: null, [ROLE_KEY]: 'front_only', ...NO_OWN_SERVER, ...NO_SESSION });

export const beginLocalServerSetup = () =>
  writeValues({
    [SERVER_ADDRESS_KEY]: null,
    [SERVER_ENABLED_KEY]: '1',
    [SETUP_PENDING_KEY]: '1',
    [ROLE_KEY]: 'local_server',
  });

export const markLocalCompanyCreated = () =>
  writeValues({
    [SERVER_ADDRESS_KEY]: null,
    [SETUP_PENDING_KEY]: null,
    [SERVER_ENABLED_KEY]: '1',
    [COMPANY_CREATED_KEY]: '1',
    [ROLE_KEY]: 'local_server',
  });

/** Addresses of the server; an empty `apiBaseUrl` means the one that served the page. */
export const apiConfig = (() => {
  const stored = hasRemoteBuildTimeServer() ? '' : readStoredWorkspaceServerUrl();
  const apiBaseUrl = withoutApiPath(stored || build.serverAddress);
  return { apiBaseUrl, apiUrl: `${apiBaseUrl}/api` };
})();

/** True if the device was connected to another server than the build's. */
export const hasJoinedAnotherServer = () => apiConfig.apiBaseUrl !== withoutApiPath(build.serverAddress);

/** URL of an uploaded picture; undefined if the value is none. */
export function pictureAddress(stored: string | null | undefined): string | undefined {
  if (!stored) return undefined;
  if (/^https?:\/\//.test(stored)) return stored;
  if (stored.startsWith('/uploads/')) return apiConfig.apiBaseUrl + stored;
  return stored.includes('/') ? undefined : `${apiConfig.apiBaseUrl}/uploads/${stored}`;
}
