import type { getAppVersionStatus } from '../../../server/services/integrations/appVersionService.ts';
import type { Answer } from '../records/served.ts';
import { currentTexts } from '../texts/useTexts.ts';
import { deployment } from './deployment.ts';
import { desktop, type UpdateProgress } from './desktop.ts';
import { apiConfig, isLoopbackServerUrl } from './device.ts';
import { isPhoneApp, serverPower } from './phone.ts';

const CLIENT_VERSION = '0.0.31';
const PATIENCE = 3500;

export type AppVersionStatus = Answer<typeof getAppVersionStatus>;

export const getClientVersion = () => CLIENT_VERSION;

function getClientPlatform(): 'windows' | 'android' | 'web' {
  if (desktop()) return 'windows';
  return isPhoneApp() ? 'android' : 'web';
}

/** Asks the central place first, where there is one, and then the server of the shop. */
export async function fetchAppVersionStatus(): Promise<AppVersionStatus | undefined> {
  const query = new URLSearchParams({ platform: getClientPlatform(), clientVersion: CLIENT_VERSION });
  const endpoints = new Set([deployment.versionEndpoint, `${apiConfig.apiUrl}/app-version`]);
  for (const endpoint of endpoints) {
    if (!endpoint) continue;
    const status = await askForVersion(`${endpoint.replace(/\/$/, '')}?${query}`);
    if (status) return status;
  }
  return undefined;
}

async function askForVersion(address: string): Promise<AppVersionStatus | undefined> {
  try {
    const response = await fetch(address, {
      cache: 'no-store',
      headers: { accept: 'application/json' },
      signal: AbortSignal.timeout(PATIENCE),
    });
    const answer = response.ok && (await response.json());
    return answer && answer.success === true ? answer.data : undefined;
  } catch {
    return undefined;
  }
}

/** An update from anywhere could be anybody's program. */
const isTrustedDownload = (address: string) =>
  /^https:/i.test(address) || (/^http:/i.test(address) && isLoopbackServerUrl(address));

/** Hands the update over to whoever installs it on this platform, and tells how far its download is. */
export async function launchAppUpdate(
  { downloadUrl, platform, currentVersion }: AppVersionStatus,
  onProgress: (progress: UpdateProgress) => void,
) {
  const { t } = currentTexts();
  if (!downloadUrl) throw new Error(t('appUpdate.noDownload'));
  if (!isTrustedDownload(downloadUrl)) throw new Error(t('appUpdate.unsafeDownload'));
  const { update } = desktop() ?? {};
  if (platform === 'windows' && update) {
    const endProgress = update.onProgress?.(onProgress);
    await update.downloadAndInstall({ downloadUrl, version: currentVersion }).finally(endProgress);
  } else if (platform === 'android' && serverPower()) {
    await serverPower()?.openExternalUrl({ url: downloadUrl });
  } else {
    window.open(downloadUrl, '_blank', 'noopener,noreferrer');
  }
}
