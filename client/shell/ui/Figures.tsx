import { useTexts } from '../texts/useTexts.ts';
import { formatQuantity } from '../values/formatting.ts';
import type { Tone } from './classes.ts';
import { Skeleton } from './Signs.tsx';
import './figures.css';

export interface Figure {
  label: string;
  /** None until it has been read. */
  value: string | number | undefined;
  note?: string | undefined;
  tone?: Tone;
}

interface FiguresProps {
  figures: readonly Figure[];
  /** What has not been read by now will not come. */
  hasFailed: boolean;
}

/** What matters most about a list, before the list. */
export function Figures({ figures, hasFailed }: FiguresProps) {
  const { t } = useTexts();
  const missing = hasFailed ? t('common.notAvailable') : <Skeleton width="3rem" />;
  return (
    // Where they do not fit side by side they scroll, and that must be possible with keys, too.
    <dl className="figures strip" tabIndex={0}>
      {figures.map(({ label, value = missing, note, tone }) => (
        <div key={label} className={tone}>
          <dt>{label}</dt>
          <dd>{typeof value === 'number' ? formatQuantity(value) : value}</dd>
          {note && <dd>{note}</dd>}
        </div>
      ))}
    </dl>
  );
}
