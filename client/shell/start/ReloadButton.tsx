import { RefreshCw } from 'lucide-react';
import { useState } from 'react';
import { useTexts } from '../texts/useTexts.ts';
import { Button } from '../ui/Button.tsx';
import { desktop } from './desktop.ts';

/** Whether the page is shown where nothing around it could load it anew. */
export const isAndroidPage = () => /android/i.test(navigator.userAgent) && !desktop();

/** Loads the page anew, where an Android phone has no other place for it. */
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
