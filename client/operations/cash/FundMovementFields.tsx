/*
 * Renders the inputs of a fund movement from `choices`, which holds the available options and the
 * row in effect for each select. What the user picks is written to the form, not to local state.
 * An effect also writes the ids in effect back to the form, so that a default the user never
 * touched is part of the submitted values.
 */
import { useEffect } from 'react';
import type { UseFormReturn } from 'react-hook-form';
import { fieldsOf } from '../../shell/records/validationRules.ts';
import { useTexts } from '../../shell/texts/useTexts.ts';
import { RadioGroup } from '../../shell/ui/Choices.tsx';
import { Options, SelectField, TextArea } from '../../shell/ui/Field.tsx';
import { fieldTexts } from '../../shell/ui/fieldTexts.ts';
import { AmountField } from '../../shell/ui/NumberField.tsx';
import { amountError, readAmount } from '../../shell/values/amounts.ts';
import { CounterpartyFields } from './CounterpartyFields.tsx';
import type { FundMovementValues, fundMovementChoicesOf } from './fundMovementValues.ts';

interface FundMovementFieldsProps {
  form: UseFormReturn<FundMovementValues>;
  choices: ReturnType<typeof fundMovementChoicesOf>;
}

/** Fund, category or payment method. Each has a name and its own kind of id. */
type Key = 'fund_id' | 'category_id' | 'payment_method_id';
/**
 * A row carries the id of its own kind, so the ids are optional here: a fund has `fund_id` but
 * need not have `category_id`.
 */
type Row = { name: string } & Partial<Record<Key, number>>;

export function FundMovementFields({ form, choices }: FundMovementFieldsProps) {
  const { t } = useTexts();
  const { types, type, funds, fund, categories, category, methods, method } = choices;
  // Ids are turned into strings because a select works with strings. As strings they also compare
  // equal between renders, so the effect below does not run again just because the row is a new
  // object.
  const fund_id = String(fund?.fund_id ?? '');
  // A category that does not match the type is kept, and is selected again when the type matches.
  const category_id = String(category?.category_id ?? form.getValues('category_id'));
  // Unlike the category, a fund or method without a match becomes an empty string, which replaces
  // the id held in the form.
  const payment_method_id = String(method?.payment_method_id ?? '');
  // Stores the defaults, so that they stay selected if another user adds records before them.
  useEffect(
    () => form.setValues({ fund_id, category_id, payment_method_id }),
    [form, fund_id, category_id, payment_method_id],
  );
  // Called as a function and not used as a component: a component defined during rendering would
  // be a new type each time, and its select would be remounted and lose focus. Without rows the
  // select is disabled and shows no error; with rows but no chosen one, it shows a blank option
  // that cannot be picked again.
  const selectOf = (key: Key, label: string, rows: readonly Row[], chosen: Row | undefined) => (
    <SelectField
      label={label}
      value={chosen?.[key] ?? ''}
      // Only the category can be missing if there are options.
      error={rows.length > 0 && !chosen ? t('operationalCash.chooseCategory') : undefined}
      disabled={rows.length === 0}
      onChange={event => form.setValue(key, event.target.value)}
    >
      {!chosen && <option value="" disabled />}
      <Options of={rows.map(row => [row[key], row.name])} />
    </SelectField>
  );
  return (
    <>
      <div className="whole">
        <RadioGroup
          label={t('operationalCash.type')}
          options={types.map(value => ({ value, text: t(`operationalCash.types.${value}`) }))}
          value={type}
          onChoose={chosen => form.setValue('movement_type', chosen)}
        />
      </div>
      {selectOf('fund_id', t('operationalCash.fund'), funds, fund)}
      {selectOf('category_id', t('operationalCash.category'), categories, category)}
      {selectOf('payment_method_id', t('operationalCash.method'), methods, method)}
      <AmountField
        label={t('operationalCash.amount')}
        {...fieldsOf(form)('amount', {
          // The amount must be above zero. A value of 12 passes, while 0 or a missing amount,
          // which counts as 0, goes on to `amountError` for the message.
          validate: text => (readAmount(text) ?? 0) > 0 || amountError(text, t, 'operationalCash.badAmount'),
        })}
      />
      <TextArea
        rows={2}
        {...fieldTexts(t, 'operationalCash.description')}
        {...form.register('description')}
      />
      <CounterpartyFields form={form} />
    </>
  );
}
