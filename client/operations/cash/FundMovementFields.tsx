import type { UseFormReturn } from 'react-hook-form';
import { fieldsOf } from '../../shell/records/rules.ts';
import { useTexts } from '../../shell/texts/useTexts.ts';
import { Choice } from '../../shell/ui/Choices.tsx';
import { AmountField, SelectField, TextArea } from '../../shell/ui/Field.tsx';
import { readAmount } from '../../shell/values/amounts.ts';
import { FundMovementParty } from './FundMovementParty.tsx';
import type { choicesOf, FundMovementValues } from './fundMovementValues.ts';

interface FundMovementFieldsProps {
  form: UseFormReturn<FundMovementValues>;
  choices: ReturnType<typeof choicesOf>;
}

export function FundMovementFields({ form, choices }: FundMovementFieldsProps) {
  const { t } = useTexts();
  const { types, type, funds, fund, categories, category, methods, method } = choices;
  return (
    <>
      <div className="whole">
        <Choice
          label={t('operationalCash.type')}
          options={types.map(value => ({ value, text: t(`operationalCash.types.${value}`) }))}
          value={type}
          onChoose={chosen => form.setValue('movement_type', chosen)}
        />
      </div>
      <ChoiceField
        label={t('operationalCash.fund')}
        options={funds.map(({ fund_id, name }) => [fund_id, name])}
        value={fund?.fund_id}
        onChoose={id => form.setValue('fund_id', id)}
      />
      <ChoiceField
        label={t('operationalCash.category')}
        options={categories.map(({ category_id, name }) => [category_id, name])}
        value={category?.category_id}
        onChoose={id => form.setValue('category_id', id)}
      />
      <ChoiceField
        label={t('operationalCash.method')}
        options={methods.map(({ payment_method_id, name }) => [payment_method_id, name])}
        value={method?.payment_method_id}
        onChoose={id => form.setValue('payment_method_id', id)}
      />
      <AmountField
        label={t('operationalCash.amount')}
        {...fieldsOf(form)('amount', {
          validate: text => (readAmount(text) ?? 0) > 0 || t('operationalCash.badAmount'),
        })}
      />
      <TextArea
        rows={2}
        label={t('operationalCash.description')}
        placeholder={t('operationalCash.descriptionPlaceholder')}
        {...form.register('description')}
      />
      <FundMovementParty form={form} />
    </>
  );
}

interface ChoiceFieldProps {
  label: string;
  options: [id: number, name: string][];
  /** None when there is nothing to choose from. */
  value: number | undefined;
  onChoose: (id: string) => void;
}

function ChoiceField({ label, options, value, onChoose }: ChoiceFieldProps) {
  return (
    <SelectField
      label={label}
      value={value ?? ''}
      disabled={value === undefined}
      onChange={event => onChoose(event.target.value)}
    >
      {options.map(([id, name]) => (
        <option key={id} value={id}>
          {name}
        </option>
      ))}
    </SelectField>
  );
}
