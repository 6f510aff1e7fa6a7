import { useTexts } from '../../shell/texts/useTexts.ts';
import { PeriodFilterFields, type PeriodFilterFieldsProps } from './PeriodFilterFields.tsx';
import { PeriodModeTabs } from './PeriodModeTabs.tsx';

/** Where the period is chosen. */
export function PeriodCard(props: PeriodFilterFieldsProps) {
  const { t } = useTexts();
  const { filter, onChange } = props;
  return (
    <section className="card period">
      <header className="card-head">
        <div>
          <h2>{t('period.title')}</h2>
          <p className="note">{t('period.note')}</p>
        </div>
        <PeriodModeTabs mode={filter.mode} onChoose={mode => onChange({ ...filter, mode })} />
      </header>
      <div className="card-body">
        <PeriodFilterFields {...props} />
      </div>
    </section>
  );
}
