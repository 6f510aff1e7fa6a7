import { useState } from 'react';
import { useTexts } from '../../shell/texts/useTexts.ts';
import { Options, SelectField, TextField } from '../../shell/ui/Field.tsx';
import { nameOfMonth, recentMonthOptions } from './months.ts';
import type { PeriodFilter } from './period.ts';

export interface PeriodFilterFieldsProps {
  filter: PeriodFilter;
  /** Current date of the shop, which is the default. */
  today: string;
  onChange: (filter: PeriodFilter) => void;
}

/** Retention period of accounting records. */
const MAX_YEARS = 10;

/** Date fields for the selected kind of period. */
export function PeriodFilterFields({ filter, today, onChange }: PeriodFilterFieldsProps) {
  const { t, language } = useTexts();
  const textsOf = (name: 'day' | 'rangeStart' | 'rangeEnd' | 'month') => ({
    label: t(`period.fields.${name}`),
    note: t(`period.notes.${name}`),
  });
  const dayField = (name: 'day' | 'rangeStart' | 'rangeEnd') => (
    <DayField
      key={name}
      {...textsOf(name)}
      value={filter[name] ?? today}
      onChoose={value => onChange({ ...filter, [name]: value })}
    />
  );
  if (filter.mode === 'range') return [dayField('rangeStart'), dayField('rangeEnd')];
  if (filter.mode === 'day') return dayField('day');
  // A list, because not all browsers support `<input type="month">`.
  return (
    <SelectField
      {...textsOf('month')}
      value={filter.month ?? today.slice(0, 7)}
      onChange={({ target }) => onChange({ ...filter, month: target.value })}
    >
      <Options
        of={recentMonthOptions(today, MAX_YEARS).map(month => [month, nameOfMonth(month, language)])}
      />
    </SelectField>
  );
}

interface DayFieldProps {
  label: string;
  note: string;
  value: string;
  onChoose: (value: string) => void;
}

/** Ignores dates outside the valid range: while a year is being typed, it is 2, 20 and 202. */
function DayField({ value, onChoose, ...words }: DayFieldProps) {
  const [typed, type] = useState<string>();
  return (
    <TextField
      {...words}
      type="date"
      min="2000-01-01"
      max="2099-12-31"
      value={typed ?? value}
      onChange={({ target }) => {
        type(target.value);
        if (target.value && target.validity.valid) onChoose(target.value);
      }}
      onBlur={() => type(undefined)}
    />
  );
}
