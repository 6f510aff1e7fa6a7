import { Construction } from 'lucide-react';
import { useTexts } from './texts/useTexts.ts';
import { Empty } from './ui/Signs.tsx';

/** Holds the place of a screen that is not there yet. */
export function LaterScreen() {
  const { t } = useTexts();
  return (
    <section className="card">
      <h1 className="unseen">{t('later.title')}</h1>
      <Empty icon={Construction} title={t('later.title')}>
        {t('later.note')}
      </Empty>
    </section>
  );
}
