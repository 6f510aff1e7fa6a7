import { useMutation } from '@tanstack/react-query';
import { type AppVersionStatus, getClientVersion, launchAppUpdate } from './appVersion.ts';
import { useTexts } from './texts/useTexts.ts';
import { Button } from './ui/Button.tsx';
import { Notice } from './ui/Signs.tsx';

interface AppUpdateDialogProps {
  status: AppVersionStatus;
  onDismiss: () => void;
}

/** Covers everything. An update that is required leaves no way around it. */
export default function AppUpdateDialog({ status, onDismiss }: AppUpdateDialogProps) {
  const { t } = useTexts();
  const { updateRequired, currentVersion, minimumCompatibleVersion, platform } = status;
  const update = useMutation({ mutationFn: () => launchAppUpdate(status) });
  return (
    <>
      <div className="backdrop" />
      <section className="dialog" role="alertdialog" aria-modal="true" aria-labelledby="app-update">
        <header>
          <h2 className="title" id="app-update">
            {t(updateRequired ? 'appUpdate.required' : 'appUpdate.available')}
          </h2>
        </header>
        <div className="body">
          <p>{t('appUpdate.versions', { own: getClientVersion(), current: currentVersion })}</p>
          <p className="note">
            {t('appUpdate.minimum')}: {minimumCompatibleVersion}
          </p>
          {update.error && <Notice tone="bad">{update.error.message || t('appUpdate.failed')}</Notice>}
        </div>
        <footer>
          {!updateRequired && <Button onClick={onDismiss}>{t('appUpdate.later')}</Button>}
          <Button kind="primary" isBusy={update.isPending} onClick={() => update.mutate()}>
            {t(platform === 'android' ? 'appUpdate.open' : 'appUpdate.install')}
          </Button>
        </footer>
      </section>
    </>
  );
}
