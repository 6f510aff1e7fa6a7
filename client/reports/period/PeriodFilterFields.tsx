import { useState } from 'react';
import { useTexts } from '../../shell/texts/useTexts.ts';
import { TextField } from '../../shell/ui/Field.tsx';
import type { PeriodFilter } from './period.ts';

export interface PeriodFilterFieldsProps {
  filter: PeriodFilter;
  /** The shop's day, which stands where nothing was chosen. */
  today: string | undefined;
  onChange: (filter: PeriodFilter) => void;
}

/** The dates of the chosen kind of period. */
export function PeriodFilterFields({ filter, today = '', onChange }: PeriodFilterFieldsProps) {
  const { t } = useTexts();
  const field = (name: 'day' | 'rangeStart' | 'rangeEnd' | 'month') => (
    <CalendarField
      key={name}
      type={name === 'month' ? 'month' : 'date'}
      label={t(`period.fields.${name}`)}
      note={t(`period.notes.${name}`)}
      value={filter[name] ?? (name === 'month' ? today.slice(0, 7) : today)}
      onChoose={value => onChange({ ...filter, [name]: value })}
    />
  );
  if (filter.mode === 'range') return [field('rangeStart'), field('rangeEnd')];
  return field(filter.mode);
}

const LIMITS = {
  date: { min: '2000-01-01', max: '2099-12-31' },
  month: { min: '2000-01', max: '2099-12' },
};

interface CalendarFieldProps {
  type: keyof typeof LIMITS;
  label: string;
  note: string;
  value: string;
  onChoose: (value: string) => void;
}

/** While a year is being typed it reads 2, 20 and 202: only a date of the shop's time counts. */
function CalendarField({ value, onChoose, ...more }: CalendarFieldProps) {
  const [typed, type] = useState<string>();
  return (
    <TextField
      {...more}
      {...LIMITS[more.type]}
      value={typed ?? value}
      onChange={({ target }) => {
        type(target.value);
        if (target.value && target.validity.valid) onChoose(target.value);
      }}
      onBlur={() => type(undefined)}
    />
  );
}
