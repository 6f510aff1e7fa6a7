import packageDescription from '../../../package.json' with { type: 'json' };
import { settings } from '../../config/settings.ts';
import { callExternalService } from '../../lib/callExternalService.ts';
import type { JsonRecord } from '../../utils/input.ts';

const PLATFORMS = {
  windows: ['win32', 'win', 'windows', 'desktop'],
  android: ['android', 'apk', 'mobile'],
  web: ['web', 'saas', 'browser'],
};

export function normalizePlatform(given = ''): string {
  const [platform] = Object.entries(PLATFORMS).find(([, words]) => words.includes(given.toLowerCase())) ?? [];
  return platform ?? 'unknown';
}

/** Time limit for the manifest, in milliseconds. A starting client waits for it. */
const MANIFEST_TIMEOUT_MS = 3500;

/** Tells a client whether its version is still supported, and whether a newer one exists for its platform. */
export async function getAppVersionStatus(givenPlatform?: string, givenVersion?: string) {
  const platform = normalizePlatform(givenPlatform);
  const { minimumVersion, ...release } = settings.release(platform);
  const manifest = release.manifestUrl ? await readManifest(release.manifestUrl) : null;
  const currentVersion = firstVersion(manifest, CURRENT_VERSION_NAMES) ?? release.currentVersion;
  const minimumCompatibleVersion =
    firstVersion(manifest, MINIMUM_VERSION_NAMES) ?? minimumVersion ?? currentVersion;
  const clientVersion = givenVersion?.trim() || null;
  const isOlderThan = (version: string) =>
    clientVersion !== null && compareVersions(clientVersion, version) < 0;
  const updateRequired = isOlderThan(minimumCompatibleVersion);
  return {
    ...release,
    platform,
    serverVersion: packageDescription.version,
    clientVersion,
    currentVersion,
    minimumCompatibleVersion,
    compatible: !updateRequired,
    updateAvailable: isOlderThan(currentVersion),
    updateRequired,
    release: manifest,
    checkedAt: new Date().toISOString(),
  };
}

/** Null if the manifest cannot be read. The settings apply then, so that clients can still start. */
async function readManifest(url: string): Promise<JsonRecord | null> {
  const headers = { Accept: 'application/json' };
  const answer = await callExternalService(url, {
    headers,
    timeout: MANIFEST_TIMEOUT_MS,
    redirect: 'follow',
  }).catch(() => null);
  const isRecord = answer?.ok && typeof answer.body === 'object' && !Array.isArray(answer.body);
  return isRecord ? (answer.body as JsonRecord) : null;
}

const CURRENT_VERSION_NAMES = ['version', 'currentVersion', 'current_version'];
const MINIMUM_VERSION_NAMES = [
  'minimumCompatibleVersion',
  'minimum_compatible_version',
  'minClientVersion',
  'min_client_version',
];

function firstVersion(manifest: JsonRecord | null, names: string[]): string | undefined {
  const versions = names.map(name => manifest?.[name]);
  return versions.find((version): version is string => typeof version === 'string' && version !== '');
}

/** Returns 1 if the left version is newer, -1 if the right one is, and 0 if they are equal. */
export function compareVersions(left: string, right: string): number {
  const others = parseVersion(right);
  const differences = parseVersion(left).map((number, index) => number - (others[index] ?? 0));
  return Math.sign(differences.find(difference => difference !== 0) ?? 0);
}

/** Parses "v1.2.3-beta" as [1, 2, 3]. Missing or invalid parts count as 0. */
function parseVersion(text: string): number[] {
  const [version = ''] = text.trim().replace(/^v/i, '').split(/[+-]/);
  const pieces = version.split('.');
  return [0, 1, 2].map(index => Number.parseInt(pieces[index] ?? '', 10) || 0);
}
