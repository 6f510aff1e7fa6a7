/*
 * Builds the columns of a table with one row for each register: two only show text, the other two
 * are inputs bound to the form. What is typed lives in the form under the key of the register, not
 * under the position of its row, so it stays with its register when the rows change.
 */
import type { UseFormReturn } from 'react-hook-form';
import { fieldsOf } from '../../shell/records/validationRules.ts';
import { useTexts } from '../../shell/texts/useTexts.ts';
import { TextField } from '../../shell/ui/Field.tsx';
import { cellLabelsOf, type FieldColumn } from '../../shell/ui/FieldTable.tsx';
import { AmountField } from '../../shell/ui/NumberField.tsx';
import { amountError, isUnreadable } from '../../shell/values/amounts.ts';
import { isCash } from '../bill/payments.ts';
import type { CashSessionRow } from './registerSessionForm.ts';

export interface OpeningValues {
  description: string;
  /**
   * Keys come from `keyOfRegister`, such as `register12` for a first method with `register_id` 12.
   * `base` is the text as typed, not a number.
   */
  registers: Record<string, { base: string; note: string }>;
}

/** Form key by id instead of index, because registers may be added or removed while the cashier counts. */
export const keyOfRegister = ({ methods }: CashSessionRow) => `register${methods[0]?.register_id}`;

/** Columns of the table that opens the registers of a terminal. */
export function useOpeningColumns(
  form: UseFormReturn<OpeningValues>,
  rows: readonly CashSessionRow[],
): FieldColumn<CashSessionRow>[] {
  const { t } = useTexts();
  // First register that takes cash. Its amount field alone is marked with `data-first`; without
  // such a register no field is.
  const cash = rows.find(({ methods }) => methods.some(isCash));
  const [base, note] = [t('register.columns.baseAmount'), t('register.columns.note')];
  // Gives true for a text that can be read, else the message, which the form takes as the error of
  // the field.
  const validate = (text: string) => !isUnreadable(text) || amountError(text, t);
  return [
    { key: 'name', title: t('register.columns.name'), cell: ({ name }) => name },
    { key: 'methods', title: t('register.columns.methodsLabel'), cell: ({ methodsLabel }) => methodsLabel },
    {
      key: 'base',
      title: base,
      isAmount: true,
      cell: row => (
        <AmountField
          data-first={row === cash || undefined}
          {...cellLabelsOf(base, row.name)}
          {...fieldsOf(form)(`registers.${keyOfRegister(row)}.base`, { validate })}
        />
      ),
    },
    {
      key: 'note',
      title: note,
      cell: row => (
        <TextField
          {...cellLabelsOf(note, row.name)}
          placeholder={t('register.optional')}
          {...form.register(`registers.${keyOfRegister(row)}.note`)}
        />
      ),
    },
  ];
}
