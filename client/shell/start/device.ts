import { readStored, store } from '../storage.ts';
import { deployment } from './deployment.ts';

// A device works with the server of another device, with its own, or with the host that the page came from.

const ADDRESS = 'lumidora:workspaceServerBaseUrl';
const ROLE = 'lumidora:deploymentMode';
const ENABLED = 'lumidora:localServerEnabled';
const PENDING = 'lumidora:localServerSetupPending';
const CREATED = 'lumidora:localCompanyCreated';
const SESSION = { token: null, user: null };

export type ConnectionMode = 'local_server' | 'web_remote' | 'network_worker' | 'front_only';

const withoutApiPath = (address: string) => address.replace(/\/$/, '').replace(/\/api$/, '');

/** "192.168.1.5:3000/" becomes "http://192.168.1.5:3000". */
export function normalizeServerUrl(text: string): string {
  const address = text.trim();
  if (!address) return '';
  return withoutApiPath(/^https?:\/\//i.test(address) ? address : `http://${address}`);
}

/** Whether the address means the machine that asks. */
export function isLoopbackServerUrl(address: string): boolean {
  try {
    return ['localhost', '127.0.0.1', '[::1]'].includes(new URL(address).hostname);
  } catch {
    return false;
  }
}

/** A browser on another device gets the client of a phone from that phone, whose own address would mean the browser. */
const isGuestOfPhone = () =>
  isLoopbackServerUrl(deployment.serverAddress) &&
  /^https?:$/.test(location.protocol) &&
  !isLoopbackServerUrl(location.href);

const build = isGuestOfPhone() ? { mode: 'web', serverAddress: '' } : deployment;

export const isWebDeployment = () => ['web', 'saas'].includes(build.mode.toLowerCase());

const hasRemoteBuildTimeServer = () =>
  build.serverAddress !== '' && !isLoopbackServerUrl(build.serverAddress);

const isMarkedAsLocalServer = () =>
  readStored(ROLE) === 'local_server' || readStored(PENDING) === '1' || readStored(CREATED) === '1';

/** The server of another device. A device that is its own server forgets an address that means itself. */
function readStoredWorkspaceServerUrl(): string {
  if (isWebDeployment()) return '';
  const address = readStored(ADDRESS) ?? '';
  if (!address || !isMarkedAsLocalServer() || !isLoopbackServerUrl(address)) return address;
  store(ADDRESS, null);
  return '';
}

const isNetworkWorkerMode = () => !hasRemoteBuildTimeServer() && readStoredWorkspaceServerUrl() !== '';

/** Whether this device runs its own server. */
export function isLocalServerMode(): boolean {
  if (isWebDeployment() || hasRemoteBuildTimeServer() || readStoredWorkspaceServerUrl()) return false;
  return readStored(PENDING) === '1' || readStored(CREATED) === '1';
}

/** Whether this page asks the device that shows it: a phone does so from its first start until it joins another one. */
export const asksOwnServer = () => isLoopbackServerUrl(build.serverAddress) && !hasJoinedAnotherServer();

/** Whether there is a server to wait for before the screens can show anything. */
export const needsServerReadinessCheck = () =>
  isWebDeployment() || build.serverAddress !== '' || isNetworkWorkerMode() || isLocalServerMode();

export function getConnectionMode(): ConnectionMode {
  if (isLocalServerMode() || asksOwnServer()) return 'local_server';
  if (isWebDeployment() || build.serverAddress !== '') return 'web_remote';
  return isNetworkWorkerMode() ? 'network_worker' : 'front_only';
}

/** Writes in the given order. A device that refuses to remember must not seem to have changed. */
function writeRole(values: Record<string, string | null>) {
  for (const [key, value] of Object.entries(values)) {
    if (value === null) localStorage.removeItem(key);
    else localStorage.setItem(key, value);
  }
}

// A company that was created here stays here: whoever comes back from another server finds this one again.
const NO_OWN_SERVER = { [ENABLED]: null, [PENDING]: null };

// Whoever changes the role loads the page anew afterwards: the addresses below stay until then.

export function connectToWorkspaceServer(address: string): string {
  const server = normalizeServerUrl(address);
  if (!server) throw new Error('Server URL is required');
  writeRole({ [ADDRESS]: server, [ROLE]: 'network_worker', ...NO_OWN_SERVER, ...SESSION });
  return server;
}

export const resetToFrontOnlyMode = () =>
  writeRole({ [ADDRESS]: null, [ROLE]: 'front_only', ...NO_OWN_SERVER, ...SESSION });

export const beginLocalServerSetup = () =>
  writeRole({ [ADDRESS]: null, [ENABLED]: '1', [PENDING]: '1', [ROLE]: 'local_server' });

export const markLocalCompanyCreated = () =>
  writeRole({ [ADDRESS]: null, [PENDING]: null, [ENABLED]: '1', [CREATED]: '1', [ROLE]: 'local_server' });

/** The server of this page, for as long as the page lives. An empty address means the one that served it. */
export const apiConfig = (() => {
  const stored = hasRemoteBuildTimeServer() ? '' : readStoredWorkspaceServerUrl();
  const apiBaseUrl = withoutApiPath(stored || build.serverAddress);
  return { apiBaseUrl, apiUrl: `${apiBaseUrl}/api` };
})();

/** Whether this page works with another server than it would without anybody's choice. */
export const hasJoinedAnotherServer = () => apiConfig.apiBaseUrl !== withoutApiPath(build.serverAddress);

/** Where an uploaded picture can be fetched; undefined for what is no such picture. */
export function pictureAddress(stored: string | null | undefined): string | undefined {
  if (!stored) return undefined;
  if (/^https?:\/\//.test(stored)) return stored;
  if (stored.startsWith('/uploads/')) return apiConfig.apiBaseUrl + stored;
  return stored.includes('/') ? undefined : `${apiConfig.apiBaseUrl}/uploads/${stored}`;
}
