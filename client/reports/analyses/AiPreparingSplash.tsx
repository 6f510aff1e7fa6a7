import { Brain, Sparkles } from 'lucide-react';
import { useTexts } from '../../shell/texts/useTexts.ts';

/** Loading state of an analysis, which can take a minute. */
export function AiPreparingSplash({ subtext }: { subtext: string }) {
  const { t } = useTexts();
  return (
    <div className="preparing" role="status">
      <span className="thinking">
        <Brain aria-hidden className="large" />
      </span>
      <h2 className="row">
        <Sparkles aria-hidden className="small" />
        {t('ai.preparing.message')}
        <Sparkles aria-hidden className="small" />
      </h2>
      <p className="note">{subtext}</p>
      <span className="endless" />
      <span className="dots" aria-hidden>
        <i />
        <i />
        <i />
      </span>
    </div>
  );
}
