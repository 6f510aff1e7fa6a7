import { useTexts } from '../../shell/texts/useTexts.ts';
import { PartHead } from '../frame/PartHead.tsx';
import { PeriodFilterFields, type PeriodFilterFieldsProps } from './PeriodFilterFields.tsx';
import { PeriodModeTabs } from './PeriodModeTabs.tsx';

/** Card to select the period. */
export function PeriodCard(props: PeriodFilterFieldsProps) {
  const { t } = useTexts();
  return (
    <section className="card period">
      <PartHead title={t('period.title')} note={t('period.note')}>
        <PeriodModeTabs {...props} />
      </PartHead>
      <div className="card-body">
        <PeriodFilterFields {...props} />
      </div>
    </section>
  );
}
