/*
 * Chooses the input for a rule's value by the field's type, the operator and whether there are
 * rows, and reports what is typed or chosen through onChange. The inputs show rule.values and
 * answer each change with a whole new array. Numbers stay as typed text there; they are parsed
 * here only to mark errors.
 */
import { X } from 'lucide-react';
import { useDeferredValue, useId, useMemo } from 'react';
import { useTexts } from '../texts/useTexts.ts';
import { Button } from '../ui/Button.tsx';
import { Options, SelectField, TextField } from '../ui/Field.tsx';
import { AmountField, NumberField } from '../ui/NumberField.tsx';
import { quantityError } from '../values/amounts.ts';
import {
  buildFieldOptions,
  type FieldOption,
  isNumeric,
  type QueryField,
  type QueryRule,
  readBound,
} from './queryFilter.ts';

interface QueryRuleValueProps<Row> {
  /** The rows that offer texts to choose from; without rows, the text is typed. */
  rows: readonly Row[] | undefined;
  field: QueryField<Row>;
  rule: QueryRule;
  isTried: boolean;
  onChange: (values: readonly string[]) => void;
}

/** The value of a rule: numbers are typed; texts are chosen from those in the rows, or typed in part. */
export function QueryRuleValue<Row>(props: QueryRuleValueProps<Row>) {
  const { rows, field, rule, onChange } = props;
  // Collecting the texts walks through all rows and sorts the result, so it is not repeated while
  // rows and field stay the same objects, for instance when only the rule changes.
  const options = useMemo(() => {
    if (field.options || isNumeric(field)) return field.options ?? [];
    // Texts that the field folds to the same form appear once: of "Aseo" and "aseo", by default
    // only the one from the earlier row.
    return buildFieldOptions(rows ?? [], field).map(text => [text, text] as const);
  }, [rows, field]);
  // Choosing the empty prompt sends a blank text, which makes the rule inactive.
  const choice = <TextChoice options={options} chosen={rule.values[0]} onChoose={text => onChange([text])} />;
  // The order of these checks matters: fixed options come before the type, and numbers before the
  // check for rows, so that they get bounds even without rows.
  if (field.options) return choice;
  if (isNumeric(field)) return <Bounds {...props} />;
  // Without rows there is nothing to choose from, so "equals" and "in" also take one typed text.
  if (rule.operator === 'contains' || !rows) return <PartOfText {...props} options={options} />;
  return rule.operator === 'in' ? <SeveralTexts {...props} options={options} /> : choice;
}

function Bounds<Row>({ field, rule, isTried, onChange }: QueryRuleValueProps<Row>) {
  const { t } = useTexts();
  // A new or reset rule has no values; the empty defaults keep the inputs controlled.
  const [from = '', to = ''] = rule.values;
  const Input = field.type === 'money' ? AmountField : NumberField;
  const bound = (label: string, typed: string, change: (typed: string) => void) => (
    <Input
      label={label}
      placeholder={label}
      value={typed}
      error={
        isTried && Number.isNaN(readBound(typed, field))
          ? quantityError(typed, t, 'queryFilter.badNumber')
          : undefined
      }
      onChange={({ target }) => change(target.value)}
    />
  );
  // Each bound is sent together with the other, so editing one keeps both. With only the upper one
  // typed as 5, the values are a blank and "5", which matches 0 to 5. The bounds may come in
  // either order, because matchesNumber sorts them.
  if (rule.operator !== 'between') return bound(t('queryFilter.value'), from, typed => onChange([typed]));
  return (
    <div className="bounds">
      {bound(t('queryFilter.from'), from, typed => onChange([typed, to]))}
      {bound(t('queryFilter.to'), to, typed => onChange([from, typed]))}
    </div>
  );
}

interface TextsProps {
  options: readonly FieldOption[];
  rule: QueryRule;
  onChange: (values: readonly string[]) => void;
}

function PartOfText({ options, rule, onChange }: TextsProps) {
  const { t } = useTexts();
  // Several rules can be on the page at once, and each input must find its own datalist.
  const suggestions = useId();
  return (
    <>
      <TextField
        label={t('queryFilter.value')}
        placeholder={t('queryFilter.type')}
        autoComplete="off"
        list={suggestions}
        value={rule.values[0] ?? ''}
        onChange={({ target }) => onChange([target.value])}
      />
      <datalist id={suggestions}>
        <Options of={options} />
      </datalist>
    </>
  );
}

/**
 * A text that is already picked is not added again, so the values stay distinct and can serve as
 * keys. The select gets no chosen text and therefore returns to its prompt after each pick.
 */
function SeveralTexts({ options, rule: { values }, onChange }: TextsProps) {
  const { t } = useTexts();
  return (
    <div className="picked row">
      <TextChoice options={options} onChoose={text => values.includes(text) || onChange([...values, text])} />
      {values.map(value => (
        <Button
          key={value}
          kind="soft"
          aria-label={t('queryFilter.remove', { value })}
          onClick={() => onChange(values.filter(each => each !== value))}
        >
          {value}
          <X aria-hidden className="small" />
        </Button>
      ))}
    </div>
  );
}

interface TextChoiceProps {
  options: readonly FieldOption[];
  chosen?: string | undefined;
  onChoose: (text: string) => void;
}

function TextChoice({ options, chosen = '', onChoose }: TextChoiceProps) {
  const { t } = useTexts();
  // Deferred, so that thousands of options do not delay the opening of the dialog.
  const rendered = useDeferredValue(options, []);
  // As long as this element stays the same, React skips the options when only the chosen text
  // changes.
  const choices = useMemo(() => <Options of={rendered} />, [rendered]);
  return (
    <SelectField
      label={t('queryFilter.value')}
      value={chosen}
      disabled={options.length === 0}
      onChange={({ target }) => onChoose(target.value)}
    >
      <option value="">{t(options.length > 0 ? 'queryFilter.choose' : 'queryFilter.noValues')}</option>
      {choices}
    </SelectField>
  );
}
