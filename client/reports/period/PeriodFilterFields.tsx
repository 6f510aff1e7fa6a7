import { useState } from 'react';
import { useTexts } from '../../shell/texts/useTexts.ts';
import { Options, SelectField, TextField } from '../../shell/ui/Field.tsx';
import { nameOfMonth, recentMonthOptions } from './months.ts';
import type { PeriodFilter } from './period.ts';

export interface PeriodFilterFieldsProps {
  filter: PeriodFilter;
  /** The shop's day, which stands where nothing was chosen. */
  today: string;
  onChange: (filter: PeriodFilter) => void;
}

/** For so long a shop has to keep its books. */
const YEARS = 10;

/** The dates of the chosen kind of period. */
export function PeriodFilterFields({ filter, today, onChange }: PeriodFilterFieldsProps) {
  const { t, language } = useTexts();
  const wordsOf = (name: 'day' | 'rangeStart' | 'rangeEnd' | 'month') => ({
    label: t(`period.fields.${name}`),
    note: t(`period.notes.${name}`),
  });
  const dayField = (name: 'day' | 'rangeStart' | 'rangeEnd') => (
    <DayField
      key={name}
      {...wordsOf(name)}
      value={filter[name] ?? today}
      onChoose={value => onChange({ ...filter, [name]: value })}
    />
  );
  if (filter.mode === 'range') return [dayField('rangeStart'), dayField('rangeEnd')];
  if (filter.mode === 'day') return dayField('day');
  // Only some browsers have a field for a month.
  return (
    <SelectField
      {...wordsOf('month')}
      value={filter.month ?? today.slice(0, 7)}
      onChange={({ target }) => onChange({ ...filter, month: target.value })}
    >
      <Options of={recentMonthOptions(today, YEARS).map(month => [month, nameOfMonth(month, language)])} />
    </SelectField>
  );
}

interface DayFieldProps {
  label: string;
  note: string;
  value: string;
  onChoose: (value: string) => void;
}

/** While a year is being typed it reads 2, 20 and 202: only a date of the shop's time counts. */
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
