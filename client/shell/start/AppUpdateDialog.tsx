import { useMutation } from '@tanstack/react-query';
import { useTexts } from '../texts/useTexts.ts';
import { Button } from '../ui/Button.tsx';
import { Dialog } from '../ui/Dialog.tsx';
import { Notice } from '../ui/Signs.tsx';
import { type AppVersionStatus, getClientVersion, launchAppUpdate } from './appVersion.ts';

interface AppUpdateDialogProps {
  status: AppVersionStatus;
  onDismiss: () => void;
}

/** Covers everything. An update that is required leaves no way around it. */
export default function AppUpdateDialog({ status, onDismiss }: AppUpdateDialogProps) {
  const { t } = useTexts();
  const { updateRequired, currentVersion, minimumCompatibleVersion, channel, platform } = status;
  const update = useMutation({ mutationFn: () => launchAppUpdate(status) });
  const [offer, progress] =
    platform === 'android'
      ? (['appUpdate.open', 'appUpdate.opening'] as const)
      : (['appUpdate.install', 'appUpdate.preparing'] as const);
  return (
    <Dialog
      title={t(updateRequired ? 'appUpdate.required' : 'appUpdate.available')}
      onClose={updateRequired ? undefined : onDismiss}
      footer={
        <>
          {!updateRequired && <Button onClick={onDismiss}>{t('appUpdate.later')}</Button>}
          <Button kind="primary" isBusy={update.isPending} onClick={() => update.mutate()}>
            {t(update.isPending ? progress : offer)}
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
        {update.error && <Notice tone="bad">{update.error.message || t('appUpdate.failed')}</Notice>}
      </div>
    </Dialog>
  );
}
