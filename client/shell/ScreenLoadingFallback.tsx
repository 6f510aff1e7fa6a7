import { LoaderCircle } from 'lucide-react';
import { useTexts } from './texts/useTexts.ts';

/** While the code of a screen is on its way. */
export function ScreenLoadingFallback() {
  const { t } = useTexts();
  return (
    <div className="empty" role="status">
      <LoaderCircle aria-hidden className="large spinner" />
      <span className="unseen">{t('common.loading')}</span>
    </div>
  );
}
