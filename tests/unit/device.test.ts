/*
 * Checks how a client decides which server it talks to. The decision combines the settings of the
 * build, the values remembered on the device and the address of the open page. Every test goes
 * through one loader, which replaces these three inputs and then imports the module afresh.
 * Modules that build on it are imported only after the loader has run, so that they see the same
 * inputs.
 */
import { expect, test, vi } from 'vitest';

const OTHER = 'http://192.168.1.5:3005';
const OWN = 'http://127.0.0.1:3005';
/**
 * The four builds differ in what they fix: a server on the device itself, the host of the page,
 * nothing at all, or one remote server whose address ends in a path that has to be cut off.
 */
const PHONE = { mode: '', serverAddress: OWN };
const WEB = { mode: 'web', serverAddress: '' };
const UNDECIDED = { mode: '', serverAddress: '' };
const CLOUD = { mode: '', serverAddress: 'https://cloud.example/api/' };

const joined = (address: string) => ({ 'lumidora:workspaceServerBaseUrl': address });
const created = { 'lumidora:localCompanyCreated': '1' };
const role = { 'lumidora:deploymentMode': 'local_server' };

/** Loads the device module with the settings of a build and the stored values of a device. */
async function loadDevice(build: object, remembered: Record<string, string>, page = 'https://localhost/') {
  // The page and the storage are replaced before the import, so they are already in place if the
  // module reads them while it loads.
  vi.stubGlobal('location', new URL(page));
  const storage = new Map(Object.entries(remembered));
  vi.stubGlobal('localStorage', {
    getItem: (key: string) => storage.get(key) ?? null,
    setItem: (key: string, value: string) => storage.set(key, value),
    removeItem: (key: string) => storage.delete(key),
  });
  // Without the reset, a second call would get the module that was already loaded with the earlier
  // build. doMock is not hoisted, so it has to run before the import it should affect.
  vi.resetModules();
  vi.doMock('../../client/shell/start/deployment.ts', () => ({ deployment: build }));
  return import('../../client/shell/start/device.ts');
}

// A remembered loopback address means the phone itself, so its own server wins. Web and fixed
// remote builds ignore what is remembered.
test.each([
  ['a phone at its first start', PHONE, {}, OWN, 'local_server'],
  ['a phone that joined another server', PHONE, joined(OTHER), OTHER, 'web_remote'],
  ['a phone with a company of its own', PHONE, created, OWN, 'local_server'],
  [
    'such a phone that once joined itself',
    PHONE,
    { ...created, ...joined('http://localhost:9') },
    OWN,
    'local_server',
  ],
  ['a phone whose role alone is left', PHONE, { ...role, ...joined('http://[::1]:9') }, OWN, 'local_server'],
  ['a browser on a web host', WEB, { ...created, ...joined(OTHER) }, '', 'web_remote'],
  [
    'a client of one remote server',
    CLOUD,
    { ...created, ...joined(OTHER) },
    'https://cloud.example',
    'web_remote',
  ],
  ['a client that has chosen nothing', UNDECIDED, {}, '', 'front_only'],
  ['a client that joined a server', UNDECIDED, joined(OTHER), OTHER, 'network_worker'],
])('%s sends requests to the right server', async (_device, build, remembered, address, mode) => {
  const { apiConfig, getConnectionMode, needsServerReadinessCheck } = await loadDevice(build, remembered);
  // An empty base leaves a path relative to the page, so the browser asks the host it was loaded
  // from.
  expect(apiConfig).toEqual({ apiBaseUrl: address, apiUrl: `${address}/api` });
  expect(getConnectionMode()).toBe(mode);
  expect(needsServerReadinessCheck()).toBe(mode !== 'front_only');
});

test.each([
  ['a phone at its first start', PHONE, {}, 'local', 'standard', '127.0.0.1'],
  ['a phone with a company of its own', PHONE, created, 'local', 'own', '127.0.0.1'],
  ['a phone that joined another server', PHONE, joined(OTHER), 'remote', 'device', '192.168.1.5'],
  ["a browser on the server's own machine", WEB, {}, 'local', 'page', 'localhost'],
  ['a browser on another machine', WEB, {}, 'remote', 'page', '10.0.0.7', 'http://10.0.0.7:3000/'],
  ['a client of one remote server', CLOUD, joined(OTHER), 'remote', 'build', 'cloud.example'],
])('%s shows its connection', async (_device, build, remembered, mode, source, machine, page?: string) => {
  // The connection module is imported without another reset and therefore shares the freshly
  // loaded device module.
  await loadDevice(build, remembered, page);
  const { getConnectionInfo } = await import('../../client/shell/start/connection.ts');
  expect(getConnectionInfo()).toMatchObject({ mode, machine, sourceLabel: `connection.source.${source}` });
});

// Joining another server must not erase the mark of the own company, since that mark restores the
// server role. The mode follows the stored values without a reload.
test('a phone that was the server of the shop is so again after disconnecting from another one', async () => {
  const device = await loadDevice(PHONE, created);
  device.connectToWorkspaceServer(OTHER);
  expect(device.isLocalServerMode()).toBe(false);
  device.resetToFrontOnlyMode();
  expect(device.isLocalServerMode()).toBe(true);
});

// Spaces and a final slash go, a missing scheme becomes http, and the API path is cut only at the
// very end, so a longer path stays.
test.each([
  [' 192.168.1.5:3005/ ', OTHER],
  ['https://shop.example/api/', 'https://shop.example'],
  ['https://shop.example/api/v2', 'https://shop.example/api/v2'],
  ['  ', ''],
])('the typed address "%s" means "%s"', async (typed, address) => {
  const { normalizeServerUrl } = await loadDevice(PHONE, {});
  expect(normalizeServerUrl(typed)).toBe(address);
});

// Pages from the app or a loopback address use the server on the phone. A page loaded over the
// network belongs to another device's browser, so it asks its own host.
test.each([
  ['https://localhost/', OWN],
  ['vantiro://localhost/', OWN],
  ['http://127.0.0.1:3005/login', OWN],
  ['http://192.168.1.5:3005/login', ''],
])("the phone's client opened at %s sends requests to %s", async (page, server) => {
  const { apiConfig, isWebDeployment, needsServerReadinessCheck } = await loadDevice(PHONE, {}, page);
  expect(apiConfig.apiBaseUrl).toBe(server);
  expect(isWebDeployment()).toBe(server === '');
  expect(needsServerReadinessCheck()).toBe(true);
});

test('a server counts as reachable by its own response, not by a page that it sends for another address', async () => {
  await loadDevice(PHONE, {});
  // Both answers have status 200, so only the content can tell the health response from a page of
  // the app.
  vi.stubGlobal('fetch', async (address: string) =>
    address === `${OTHER}/health` ? Response.json({ success: true }) : new Response('<!doctype html>'),
  );
  const { probeServerHealth } = await import('../../client/shell/start/serverReadiness.ts');
  expect(await probeServerHealth(OTHER)).toBe(true);
  expect(await probeServerHealth(`${OTHER}/login`)).toBe(false);
});
