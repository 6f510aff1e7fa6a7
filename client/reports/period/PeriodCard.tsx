/*
 * Lays out the choice of a period: the mode tabs sit in the head and the matching date fields in
 * the body. Both get the same props, so the filter itself stays with the caller.
 */
import { useTexts } from '../../shell/texts/useTexts.ts';
import { SectionHead } from '../frame/SectionHead.tsx';
import { PeriodFilterFields, type PeriodFilterFieldsProps } from './PeriodFilterFields.tsx';
import { PeriodModeTabs } from './PeriodModeTabs.tsx';

/** Card to select the period. */
export function PeriodCard(props: PeriodFilterFieldsProps) {
  const { t } = useTexts();
  return (
    <section className="card period">
      <SectionHead title={t('period.title')} note={t('period.note')}>
        <PeriodModeTabs {...props} />
      </SectionHead>
      <div className="card-body">
        <PeriodFilterFields {...props} />
      </div>
    </section>
  );
}
