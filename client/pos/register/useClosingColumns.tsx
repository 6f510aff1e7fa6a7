import { Diff } from 'lucide-react';
import type { KeyboardEvent, ReactNode } from 'react';
import type { UseFormReturn } from 'react-hook-form';
import { difference } from '../../../shared/money.ts';
import { useMoney, useSettings } from '../../shell/session/companySettings.ts';
import { useTexts } from '../../shell/texts/useTexts.ts';
import { IconButton } from '../../shell/ui/Button.tsx';
import { TextField } from '../../shell/ui/Field.tsx';
import { cellLabelsOf, type FieldColumn } from '../../shell/ui/FieldTable.tsx';
import { AmountField } from '../../shell/ui/NumberField.tsx';
import { CloseColumnSettings } from './CloseColumnSettings.tsx';
import {
  type CloseColumn,
  type CountedMethod,
  closingTotals,
  useVisibleColumns,
} from './registerSessionForm.ts';

export interface ClosingValues {
  description: string;
  notes: string[];
}

type Column = FieldColumn<CountedMethod>;

/**
 * Enter in a row goes on to the amount of the next one, and after the last row to the button. It would otherwise close
 * the register for good, with the other amounts stored as counted.
 */
function goToNextAmount(event: KeyboardEvent<HTMLInputElement>) {
  if (event.key !== 'Enter') return;
  event.preventDefault();
  const { currentTarget: field } = event;
  const next = field.closest('tr')?.nextElementSibling?.querySelector<HTMLElement>('.number input');
  const button = field.closest('.dialog')?.querySelector<HTMLElement>('[type=submit]');
  (next ?? button)?.focus();
}

/** True if the register can hold less than its initial amount, because more was paid out than received. */
const canBeNegative = ({ opening_amount, net_sales_amount }: CountedMethod) =>
  opening_amount > 0 || net_sales_amount < 0;

/** Columns of the table that closes a register, and the menu that selects them. */
export function useClosingColumns(
  rows: readonly CountedMethod[],
  form: UseFormReturn<ClosingValues>,
  onCount: (row: CountedMethod, amount: number) => void,
) {
  const { t } = useTexts();
  const money = useMoney();
  const { currency } = useSettings();
  const [visible, show] = useVisibleColumns();
  const totals = closingTotals(rows);
  const amounts = (amountOf: (row: typeof totals) => number) => ({
    isAmount: true,
    cell: (row: CountedMethod): ReactNode => money(amountOf(row)),
    total: money(amountOf(totals)),
  });
  /** Counted minus received amount. The initial amount is not included in either. */
  const differenceOf = ({ counted, net_sales_amount }: typeof totals) => {
    const amount = difference(counted, net_sales_amount, currency);
    const text = money(Math.abs(amount));
    return amount ? t(amount < 0 ? 'register.short' : 'register.over', { amount: text }) : text;
  };
  const titleOf = (column: CloseColumn) => t(`register.columns.${column}`);
  const nameOf = (row: CountedMethod) => `${row.register_name} · ${row.payment_method_name}`;
  const labelsOf = (column: CloseColumn, row: CountedMethod) => cellLabelsOf(titleOf(column), nameOf(row));
  /** For phones, whose numeric keypad has no minus. */
  const changeSignButton = (row: CountedMethod) => (
    <IconButton
      className="change-sign"
      icon={Diff}
      label={`${nameOf(row)} · ${t('register.changeSign')}`}
      // Keeps the focus in the field, and so the keypad open.
      onMouseDown={event => event.preventDefault()}
      onClick={() => onCount(row, 0 - row.counted)}
    />
  );

  const columns: Record<CloseColumn, Omit<Column, 'key' | 'title'>> = {
    name: { cell: row => row.register_name, total: t('register.totals') },
    methodsLabel: { cell: row => row.payment_method_name || '-' },
    baseAmount: amounts(row => row.opening_amount),
    soldAmount: amounts(row => row.net_sales_amount),
    amount: {
      ...amounts(row => row.counted),
      cell: row => (
        <AmountField
          {...labelsOf('amount', row)}
          placeholder={t('register.countedPlaceholder')}
          isSigned
          {...(row.opening_amount > 0 && {
            note: t('register.withoutBase', { base: money(row.opening_amount) }),
          })}
          after={canBeNegative(row) && changeSignButton(row)}
          amount={row.counted}
          onAmount={(amount = Number.NaN) => onCount(row, amount)}
          onKeyDown={goToNextAmount}
        />
      ),
    },
    difference: { isAmount: true, cell: differenceOf, total: differenceOf(totals) },
    note: {
      cell: (row, index) => (
        <TextField
          {...labelsOf('note', row)}
          placeholder={t('register.differencePlaceholder')}
          onKeyDown={goToNextAmount}
          {...form.register(`notes.${index}`)}
        />
      ),
    },
  };
  return {
    columns: visible.map(key => ({ key, title: titleOf(key), ...columns[key] })),
    settings: <CloseColumnSettings visible={visible} onChange={show} />,
  };
}
