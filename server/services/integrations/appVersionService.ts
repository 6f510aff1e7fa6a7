import packageDescription from '../../../package.json' with { type: 'json' };
import { settings } from '../../config/settings.ts';
import { askOutside } from '../../lib/askOutside.ts';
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

/** How long a client that starts may wait for the manifest, in milliseconds. */
const PATIENCE = 3500;

/** Tells a client whether it may go on, and whether there is a newer version for its platform. */
export async function getAppVersionStatus(givenPlatform?: string, givenVersion?: string) {
  const platform = normalizePlatform(givenPlatform);
  const { minimumVersion, ...release } = settings.release(platform);
  const manifest = release.manifestUrl ? await readManifest(release.manifestUrl) : null;
  const currentVersion = firstVersion(manifest, CURRENT) ?? release.currentVersion;
  const minimumCompatibleVersion = firstVersion(manifest, MINIMUM) ?? minimumVersion ?? currentVersion;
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

/** Without a manifest the settings hold: no client is kept from starting because one cannot be read. */
async function readManifest(url: string): Promise<JsonRecord | null> {
  const headers = { Accept: 'application/json' };
  const answer = await askOutside(url, { headers, timeout: PATIENCE, redirect: 'follow' }).catch(() => null);
  const isRecord = answer?.ok && typeof answer.body === 'object' && !Array.isArray(answer.body);
  return isRecord ? (answer.body as JsonRecord) : null;
}

const CURRENT = ['version', 'currentVersion', 'current_version'];
const MINIMUM = [
  'minimumCompatibleVersion',
  'minimum_compatible_version',
  'minClientVersion',
  'min_client_version',
];

function firstVersion(manifest: JsonRecord | null, names: string[]): string | undefined {
  const versions = names.map(name => manifest?.[name]);
  return versions.find((version): version is string => typeof version === 'string' && version !== '');
}

/** 1 when the left version is the newer one, -1 when the right one is, 0 when they are the same. */
export function compareVersions(left: string, right: string): number {
  const others = parseVersion(right);
  const differences = parseVersion(left).map((number, index) => number - (others[index] ?? 0));
  return Math.sign(differences.find(difference => difference !== 0) ?? 0);
}

/** "v1.2.3-beta" as 1, 2 and 3. What is missing or no number counts as 0. */
function parseVersion(text: string): number[] {
  const [version = ''] = text.trim().replace(/^v/i, '').split(/[+-]/);
  const pieces = version.split('.');
  return [0, 1, 2].map(index => Number.parseInt(pieces[index] ?? '', 10) || 0);
}
