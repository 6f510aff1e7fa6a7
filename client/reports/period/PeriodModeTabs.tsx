import { useTexts } from '../../shell/texts/useTexts.ts';
import { Choice } from '../../shell/ui/Choices.tsx';
import type { PeriodMode } from './period.ts';

const MODES: readonly PeriodMode[] = ['day', 'range', 'month'];

interface PeriodModeTabsProps {
  mode: PeriodMode;
  onChoose: (mode: PeriodMode) => void;
}

export function PeriodModeTabs({ mode, onChoose }: PeriodModeTabsProps) {
  const { t } = useTexts();
  return (
    <Choice
      label={t('period.label')}
      options={MODES.map(value => ({ value, text: t(`period.modes.${value}`) }))}
      value={mode}
      onChoose={onChoose}
    />
  );
}
