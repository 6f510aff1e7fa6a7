/*
 * Looks up the version status of the app and starts an update from it. The lookup tries its
 * endpoints in turn and gives undefined instead of failing, whereas `launchAppUpdate` throws a
 * translated message if the status has no acceptable download address. The platform in the status
 * then decides between the desktop shell, the phone's plugin and a new browser tab.
 */
import type { getAppVersionStatus } from '../../../server/services/integrations/appVersionService.ts';
import type { ResponseData } from '../records/apiTypes.ts';
import { currentTexts } from '../texts/useTexts.ts';
import { deployment } from './deployment.ts';
import { getDesktopBridge, type UpdateProgress } from './desktopBridge.ts';
import { apiConfig, isLoopbackServerUrl } from './device.ts';
import { isPhoneApp, serverPower } from './phone.ts';

const CLIENT_VERSION = '0.0.31';
const VERSION_TIMEOUT_MS = 3500;

export type AppVersionStatus = ResponseData<typeof getAppVersionStatus>;

export const getClientVersion = () => CLIENT_VERSION;

function getClientPlatform(): 'windows' | 'android' | 'web' {
  if (getDesktopBridge()) return 'windows';
  return isPhoneApp() ? 'android' : 'web';
}

/** Asks the central version service first, if one is configured, and then the shop's server. */
export async function fetchAppVersionStatus(): Promise<AppVersionStatus | undefined> {
  const query = new URLSearchParams({ platform: getClientPlatform(), clientVersion: CLIENT_VERSION });
  // The set keeps the order and drops a repeated address. With an empty `apiUrl` base, the second
  // entry is "/api/app-version" on the page's own host.
  const endpoints = new Set([deployment.versionEndpoint, `${apiConfig.apiUrl}/app-version`]);
  for (const endpoint of endpoints) {
    if (!endpoint) continue;
    // Endpoints are asked one after the other, so two silent ones take about 7 seconds (2 × 3500
    // ms).
    const status = await fetchVersionFrom(`${endpoint.replace(/\/$/, '')}?${query}`);
    if (status) return status;
  }
  return undefined;
}

async function fetchVersionFrom(address: string): Promise<AppVersionStatus | undefined> {
  try {
    const response = await fetch(address, {
      cache: 'no-store',
      headers: { accept: 'application/json' },
      signal: AbortSignal.timeout(VERSION_TIMEOUT_MS),
    });
    // An HTTP error makes this false, which ends as undefined, like an answer without `success:
    // true`.
    const answer = response.ok && (await response.json());
    return answer && answer.success === true ? answer.data : undefined;
  } catch {
    return undefined;
  }
}

/** Only https or this machine: a program that is downloaded over http could be replaced on the way. */
const isTrustedDownload = (address: string) =>
  /^https:/i.test(address) || (/^http:/i.test(address) && isLoopbackServerUrl(address));

/** Starts the update with the installer of the platform, and reports the progress of the download. */
export async function launchAppUpdate(
  { downloadUrl, platform, currentVersion }: AppVersionStatus,
  onProgress: (progress: UpdateProgress) => void,
) {
  const { t } = currentTexts();
  if (!downloadUrl) throw new Error(t('appUpdate.noDownload'));
  if (!isTrustedDownload(downloadUrl)) throw new Error(t('appUpdate.unsafeDownload'));
  const { update } = getDesktopBridge() ?? {};
  if (platform === 'windows' && update) {
    // Subscribes before the download begins, so that early progress is not missed. `finally` ends
    // the subscription after a failure too; without `onProgress` it gets undefined and does
    // nothing.
    const endProgress = update.onProgress?.(onProgress);
    await update.downloadAndInstall({ downloadUrl, version: currentVersion }).finally(endProgress);
  } else if (platform === 'android' && serverPower()) {
    await serverPower()?.openExternalUrl({ url: downloadUrl });
  } else {
    window.open(downloadUrl, '_blank', 'noopener,noreferrer');
  }
}
