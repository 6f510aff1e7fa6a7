import { useMutation } from '@tanstack/react-query';
import { useState } from 'react';
import type { Translate } from '../texts/translator.ts';
import { useTexts } from '../texts/useTexts.ts';
import { Button } from '../ui/Button.tsx';
import { Dialog } from '../ui/Dialog.tsx';
import { Notice } from '../ui/Signs.tsx';
import { type AppVersionStatus, getClientVersion, launchAppUpdate } from './appVersion.ts';
import type { UpdateProgress } from './desktopBridge.ts';
import '../ui/detailsList.css';

interface AppUpdateDialogProps {
  status: AppVersionStatus;
  onDismiss: () => void;
}

/** Offers an update. A required one cannot be dismissed. */
export default function AppUpdateDialog({ status, onDismiss }: AppUpdateDialogProps) {
  const { t } = useTexts();
  const { updateRequired, currentVersion, minimumCompatibleVersion, channel, platform } = status;
  const [progress, setProgress] = useState<UpdateProgress>();
  const update = useMutation({
    mutationFn: () => launchAppUpdate(status, setProgress),
    onMutate: () => setProgress(undefined),
  });
  const [offer, beginning] =
    platform === 'android'
      ? (['appUpdate.open', 'appUpdate.opening'] as const)
      : (['appUpdate.install', 'appUpdate.preparing'] as const);
  const underWay = progress ? stepOf(progress, t) : t(beginning);
  return (
    <Dialog
      title={t(updateRequired ? 'appUpdate.required' : 'appUpdate.available')}
      onClose={updateRequired ? undefined : onDismiss}
      footer={
        <>
          {!updateRequired && <Button onClick={onDismiss}>{t('appUpdate.later')}</Button>}
          <Button kind="primary" isBusy={update.isPending} onClick={() => update.mutate()}>
            {update.isPending ? underWay : t(offer)}
          </Button>
        </>
      }
    >
      <div className="details">
        <p>{t('appUpdate.versions', { own: getClientVersion(), current: currentVersion })}</p>
        <p className="note">
          {t('appUpdate.minimum')}: {minimumCompatibleVersion} · {t('appUpdate.channel')}:{' '}
          {channel || 'current'}
        </p>
        {update.isPending && progress && <DownloadProgress progress={progress} />}
        {update.error && <Notice tone="bad">{update.error.message || t('appUpdate.failed')}</Notice>}
      </div>
    </Dialog>
  );
}

function stepOf({ state, progress, message }: UpdateProgress, t: Translate) {
  if (state === 'downloading') return t('appUpdate.downloadingPercent', { progress });
  if (state === 'downloaded') return t('appUpdate.downloaded');
  if (state === 'installing') return t('appUpdate.opening');
  return message || t('appUpdate.starting');
}

const MEGABYTE = 1024 ** 2;
const sizeOf = (bytes: number) => `${(bytes / MEGABYTE).toFixed(bytes < 10 * MEGABYTE ? 1 : 0)} MB`;

function DownloadProgress({ progress: of }: { progress: UpdateProgress }) {
  const { t } = useTexts();
  const label = of.message || t('appUpdate.downloading');
  return (
    <div>
      <p>
        {label} <strong>{of.progress}%</strong>
      </p>
      <progress max={100} value={of.progress} aria-label={label} />
      {of.totalBytes > 0 && (
        <p className="note">
          {sizeOf(of.downloadedBytes)} {t('common.of')} {sizeOf(of.totalBytes)}
        </p>
      )}
    </div>
  );
}
