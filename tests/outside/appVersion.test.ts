import { once } from 'node:events';
import { createServer, type ServerResponse } from 'node:http';
import type { AddressInfo } from 'node:net';
import { afterAll, beforeEach, expect, test } from 'vitest';
import { send } from '../support/server.ts';

let publish: (response: ServerResponse) => unknown;
const site = createServer((_request, response) => publish(response)).listen(0, '127.0.0.1');
await once(site, 'listening');
afterAll(() => {
  site.closeAllConnections();
  site.close();
});

beforeEach(() => {
  const { port } = site.address() as AddressInfo;
  process.env.LUMIDORA_ANDROID_MANIFEST_URL = `http://127.0.0.1:${port}`;
  process.env.LUMIDORA_DOWNLOAD_URL = 'https://example.co/all';
  process.env.LUMIDORA_ANDROID_DOWNLOAD_URL = 'https://example.co/app.apk';
});

const ask = async (query: string) => (await send('GET', `/api/app-version?${query}`)).body.data;

test('a client learns from the manifest of its platform whether it is outdated', async () => {
  const manifest = { version: '2.0.0', min_client_version: '1.5.0', notes: 'New look' };
  publish = response => response.end(JSON.stringify(manifest));
  expect(await ask('platform=APK&clientVersion=1.6.0')).toEqual({
    appName: 'Vantiro',
    platform: 'android',
    channel: 'current',
    serverVersion: '1.0.1',
    apiContractVersion: '1',
    clientVersion: '1.6.0',
    currentVersion: '2.0.0',
    minimumCompatibleVersion: '1.5.0',
    compatible: true,
    updateAvailable: true,
    updateRequired: false,
    downloadUrl: 'https://example.co/app.apk',
    manifestUrl: process.env.LUMIDORA_ANDROID_MANIFEST_URL,
    release: manifest,
    checkedAt: expect.stringMatching(/Z$/),
  });
  expect(await ask('platform=android&clientVersion=1.4.9')).toMatchObject({
    updateRequired: true,
    compatible: false,
  });
  expect(await ask('platform=desktop')).toMatchObject({
    platform: 'windows',
    clientVersion: null,
    compatible: true,
    updateAvailable: false,
    downloadUrl: 'https://example.co/all',
    release: null,
  });
});

test.each<[string, (response: ServerResponse) => unknown]>([
  ['is missing', response => response.writeHead(404).end('{"version":"9.0.0"}')],
  ['is no JSON', response => response.end('<html>')],
  ['is a list', response => response.end('["9.0.0"]')],
  ['names no version', response => response.end('{"version":{},"minClientVersion":null}')],
  ['never comes', () => {}],
])('when the manifest %s, the environment variables apply', async (_what, answer) => {
  publish = answer;
  const outdated = { currentVersion: '0.0.6', updateAvailable: true, updateRequired: true };
  expect(await ask('platform=android&clientVersion=0.0.5')).toMatchObject(outdated);
});

test.each([
  ['1.10.0', '1.9.9', 1],
  ['v1.2.3-beta', '1.2.3+7', 0],
  ['1.2', '1.2.0.9', 0],
  ['1.x.3', '1.0.4', -1],
  ['', '', 0],
])('%s against %s gives %i', async (left, right, result) => {
  const query = new URLSearchParams({ left, right });
  const { body } = await send('GET', `/api/app-version/compare?${query}`);
  expect(body).toEqual({ success: true, data: { left, right, result } });
});
