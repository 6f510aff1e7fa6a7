/*
 * Shows the lines of a quotation as a table of input fields with a live total for each line.
 * useFieldArray owns the rows, while the cells reach their values by position, as in
 * items.0.quantity. Amounts stay as typed text in the form and are read as numbers only for checks
 * and totals. Each numeric column pairs an input component with a check that receives the text and
 * its whole line.
 */
import { Plus, Trash2 } from 'lucide-react';
import { useFieldArray, useWatch } from 'react-hook-form';
import type { ProductChoice } from '../../catalog/catalogTypes.ts';
import { newId } from '../../shell/records/newId.ts';
import { fieldsOf } from '../../shell/records/validationRules.ts';
import { useMoney } from '../../shell/session/companySettings.ts';
import { useTexts } from '../../shell/texts/useTexts.ts';
import { Button, IconButton } from '../../shell/ui/Button.tsx';
import { cellLabelsOf, type FieldColumn, FieldTable } from '../../shell/ui/FieldTable.tsx';
import { FormHead } from '../../shell/ui/FormHead.tsx';
import { AmountField, NumberField } from '../../shell/ui/NumberField.tsx';
import { amountError, quantityError, readAmount, readQuantity } from '../../shell/values/amounts.ts';
import { QuotationItemField } from './QuotationItemField.tsx';
import {
  formLineTotal,
  isBlank,
  newFormLine,
  type QuotationFormLine,
  type QuotationFormReturn,
  readSignedAmount,
} from './quotationForm.ts';

type LineColumn = FieldColumn<{ id: string; key?: string }>;

interface QuotationLinesProps {
  form: QuotationFormReturn;
  products: readonly ProductChoice[];
}

/** Editable lines of a quotation: products with quantities and prices. */
export function QuotationLines({ form, products }: QuotationLinesProps) {
  const { t } = useTexts();
  const lines = useFieldArray({ control: form.control, name: 'items' });
  // The last remaining line is replaced by a blank one instead of being removed, so the table
  // keeps at least one row to type in.
  const remove = (index: number) =>
    lines.fields.length > 1 ? lines.remove(index) : lines.replace([newFormLine]);

  const lineAt = (index: number) => t('quotations.line', { number: index + 1 });
  // Builds the column for one numeric field. The check returns true for valid text and otherwise
  // the result of the matching error function or text.
  const numberColumn = (
    name: 'quantity' | 'unit_price' | 'discount' | 'tax',
    NumberInput: typeof NumberField,
    check: (text: string, line: QuotationFormLine) => string | boolean,
  ): LineColumn => ({
    key: name,
    title: t(`quotations.heads.${name}`),
    isAmount: true,
    cell: (_, index) => (
      <NumberInput
        {...cellLabelsOf(t(`quotations.${name}`), lineAt(index))}
        {...fieldsOf(form)(`items.${index}.${name}`, {
          // The line is looked up in the form values when the rule runs, so the check sees the
          // current state of the neighbouring fields. A position without a line is treated as a
          // blank one.
          validate: (text, { items }) => check(text, items[index] ?? newFormLine),
        })}
      />
    ),
  });
  // Text that cannot be read counts as 0 and fails like a real 0. Blank lines are not exempt, but
  // they pass with their preset quantity of '1'.
  const checkQuantity = (text: string) => (readQuantity(text) ?? 0) > 0 || quantityError(text, t);
  // A price may be missing only on a blank line. The comparison with undefined lets a price of 0
  // through, which a plain truth test would reject.
  const checkPrice = (text: string, line: QuotationFormLine) =>
    readAmount(text) !== undefined || isBlank(line) || amountError(text, t);
  // Empty text reads as 0 and passes. Unreadable and negative amounts fail with different
  // messages.
  const checkAmount = (text: string) => {
    const amount = readSignedAmount(text);
    return amount === undefined ? amountError(text, t) : amount >= 0 || t('quotations.negative');
  };
  // A negative line total is blamed on the discount: 1 at a price of 10 with a discount of 12 and
  // no tax gives -2. If an amount is unreadable the total is NaN, which is not below 0, so the
  // discount then gets only its own check.
  const checkDiscount = (text: string, line: QuotationFormLine) =>
    formLineTotal(line) < 0 ? t('quotations.tooMuchDiscount') : checkAmount(text);

  const columns: LineColumn[] = [
    {
      key: 'item',
      title: t('quotations.heads.item'),
      cell: (_, index) => <QuotationItemField {...{ form, index, products }} name={lineAt(index)} />,
    },
    numberColumn('quantity', NumberField, checkQuantity),
    numberColumn('unit_price', AmountField, checkPrice),
    numberColumn('discount', AmountField, checkDiscount),
    numberColumn('tax', AmountField, checkAmount),
    {
      key: 'total',
      title: t('quotations.total'),
      isAmount: true,
      cell: (_, index) => (
        <>
          <LineTotal form={form} index={index} />
          <IconButton
            icon={Trash2}
            label={t('quotations.removeLine')}
            aria-label={`${lineAt(index)} · ${t('quotations.removeLine')}`}
            onClick={() => remove(index)}
          />
        </>
      ),
    },
  ];

  // Each added line gets a fresh key, because newFormLine has none and the key identifies the line
  // when forms are merged.
  const addButton = (
    <Button icon={Plus} onClick={() => lines.append({ ...newFormLine, key: newId() })}>
      {t('quotations.add')}
    </Button>
  );

  // Rows are identified by their own key where they have one. The first line of a new quotation
  // has none and uses the id that useFieldArray generates.
  return (
    <>
      <FormHead title={t('quotations.detail')} note={t('quotations.detailNote')}>
        {addButton}
      </FormHead>
      <FieldTable columns={columns} rows={lines.fields} keyOf={({ id, key = id }) => key} />
      {/* Several lines can push the first button out of view. */}
      {lines.fields.length > 1 && <div className="whole">{addButton}</div>}
    </>
  );
}

/**
 * Watches its line in a component of its own, so that typing an amount redraws this output without
 * redrawing the whole table.
 */
function LineTotal({ form, index }: { form: QuotationFormReturn; index: number }) {
  const money = useMoney();
  const line = useWatch({ control: form.control, name: `items.${index}` });
  return <output>{money(formLineTotal(line))}</output>;
}
