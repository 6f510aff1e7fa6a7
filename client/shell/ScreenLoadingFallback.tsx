import { LoaderCircle } from 'lucide-react';
import { useTexts } from './texts/useTexts.ts';

/** Spinner, shown while the code of a screen loads. */
export function ScreenLoadingFallback() {
  const { t } = useTexts();
  return (
    <div className="empty" role="status">
      <LoaderCircle aria-hidden className="large spinner" />
      <span className="unseen">{t('common.loading')}</span>
    </div>
  );
}
