import { RefreshCw } from 'lucide-react';
import { useState } from 'react';
import { useTexts } from '../texts/useTexts.ts';
import { Button } from '../ui/Button.tsx';
import { getDesktopBridge } from './desktopBridge.ts';

/** True on Android, where the app has no reload button of its own. The desktop shell has one. */
export const isAndroidPage = () => /android/i.test(navigator.userAgent) && !getDesktopBridge();

/** Reload button for Android, where an app has no other one. */
export function ReloadButton() {
  const { t } = useTexts();
  const [isReloading, setReloading] = useState(false);
  if (!isAndroidPage()) return null;
  const reload = () => {
    setReloading(true);
    location.reload();
  };
  return (
    <Button
      kind="quiet"
      icon={RefreshCw}
      isBusy={isReloading}
      aria-label={t('layout.reloadNote')}
      title={t('layout.reloadNote')}
      onClick={reload}
    >
      <span className="wide-only">{t('layout.reload')}</span>
    </Button>
  );
}
