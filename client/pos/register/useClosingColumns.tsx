import { Diff } from 'lucide-react';
import type { KeyboardEvent, MouseEvent, ReactNode } from 'react';
import type { UseFormReturn } from 'react-hook-form';
import { currencySign, difference } from '../../../shared/money.ts';
import { useMoney, useSettings } from '../../shell/session/companySettings.ts';
import { useTexts } from '../../shell/texts/useTexts.ts';
import { IconButton } from '../../shell/ui/Button.tsx';
import { TextField } from '../../shell/ui/Field.tsx';
import { cellLabelsOf, type FieldColumn } from '../../shell/ui/FieldTable.tsx';
import { AmountField } from '../../shell/ui/NumberField.tsx';
import { isAllSelected, selectAll } from '../../shell/ui/selectOnFocus.ts';
import { typeInto } from '../../shell/ui/typeInto.ts';
import { CloseColumnSettings } from './CloseColumnSettings.tsx';
import {
  type CloseColumn,
  type CountedMethod,
  changeSign,
  closingTotals,
  useVisibleColumns,
} from './registerSessionForm.ts';

export interface ClosingValues {
  description: string;
  notes: string[];
}

type Column = FieldColumn<CountedMethod>;

/**
 * Enter goes on to the next amount, and after the last one to the remark. It would otherwise close the register for
 * good, with amounts that were never counted. So it does not lead to the button, either.
 */
export function goOnWithEnter(event: KeyboardEvent<HTMLInputElement>) {
  if (event.key !== 'Enter') return;
  event.preventDefault();
  const { currentTarget: field } = event;
  const next = field.closest('tr')?.nextElementSibling?.querySelector<HTMLElement>('.number input');
  const remark = field.form?.querySelector<HTMLElement>('[name=description]');
  (next ?? remark)?.focus();
}

/** Changes the sign of the amount in the field of the pressed button. */
function changeSignInField({ currentTarget }: MouseEvent) {
  const field = currentTarget.parentElement?.querySelector('input');
  if (!field) return;
  // The next digit still replaces a selected amount, with its sign, but follows a minus that stands alone.
  const isReplaced = isAllSelected(field);
  typeInto(field, changeSign(field.value));
  if (field.value === '-') {
    field.focus();
    field.setSelectionRange(1, 1);
  } else if (isReplaced) selectAll(field);
}

/** True if the register can hold less than its initial amount, because more was paid out than received. */
const canBeNegative = ({ opening_amount, net_sales_amount }: CountedMethod) =>
  opening_amount > 0 || net_sales_amount < 0;

/** Columns of the table that closes a register, and the menu that selects them. */
export function useClosingColumns(
  rows: readonly CountedMethod[],
  form: UseFormReturn<ClosingValues>,
  onCount: (row: CountedMethod, counted: number) => void,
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
  const changeSignButton = (row: CountedMethod) => (
    <IconButton
      className="change-sign"
      icon={Diff}
      label={`${nameOf(row)} · ${t('register.changeSign')}`}
      // Keeps the focus in the field, and so the keypad open.
      onMouseDown={event => event.preventDefault()}
      onClick={changeSignInField}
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
          // Away from the digits, which are at the end of the field.
          before={
            <>
              {canBeNegative(row) && changeSignButton(row)}
              <span>{currencySign(currency)}</span>
            </>
          }
          isSigned
          {...(row.opening_amount > 0 && {
            note: t('register.withoutBase', { base: money(row.opening_amount) }),
          })}
          amount={row.counted}
          onAmount={(counted = Number.NaN) => onCount(row, counted)}
          onKeyDown={goOnWithEnter}
        />
      ),
    },
    difference: { isAmount: true, cell: differenceOf, total: differenceOf(totals) },
    note: {
      cell: (row, index) => (
        <TextField
          {...labelsOf('note', row)}
          placeholder={t('register.differencePlaceholder')}
          onKeyDown={goOnWithEnter}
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
