/*
 * Switches the kind of period and copies the rest of the filter unchanged, so dates that were
 * chosen under one mode are still there when the user comes back to it.
 */
import { useTexts } from '../../shell/texts/useTexts.ts';
import { RadioGroup } from '../../shell/ui/Choices.tsx';
import type { PeriodFilterFieldsProps } from './PeriodFilterFields.tsx';
import type { PeriodMode } from './period.ts';

const MODES: readonly PeriodMode[] = ['day', 'range', 'month'];

export function PeriodModeTabs({ filter, onChange }: PeriodFilterFieldsProps) {
  const { t } = useTexts();
  return (
    <RadioGroup
      label={t('period.label')}
      options={MODES.map(value => ({ value, text: t(`period.modes.${value}`) }))}
      value={filter.mode}
      onChoose={mode => onChange({ ...filter, mode })}
    />
  );
}
