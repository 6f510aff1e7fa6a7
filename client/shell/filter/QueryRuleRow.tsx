/*
 * Lays out one filter rule as controls for its connector, field, operator and value. The row keeps
 * no state: each control builds a new rule from the current one, passes it to onChange, and shows
 * the result when it comes back as a prop. A new field or operator also goes through
 * resetQueryRule, because the old values may not fit it.
 */
import { Trash2 } from 'lucide-react';
import { useTexts } from '../texts/useTexts.ts';
import { IconButton } from '../ui/Button.tsx';
import { Options, SelectField } from '../ui/Field.tsx';
import { QueryRuleValue } from './QueryRuleValue.tsx';
import { fieldOf, type Operator, operatorsOf, type QueryRule, resetQueryRule } from './queryFilter.ts';
import type { EditedFilter } from './useQueryFilter.ts';

interface QueryRuleRowProps<Row> {
  /**
   * Without filter.all, later rules show a fixed "and" instead of a choice, and the value input
   * gets no rows to take texts from.
   */
  filter: EditedFilter<Row>;
  rule: QueryRule;
  /**
   * The first rule reads "where", because matchesQueryRules ignores the connector at index 0.
   */
  isFirst: boolean;
  /** True after an attempt to apply the rules: from then on, errors are shown. */
  isTried: boolean;
  /**
   * Gets a copy with the same id, so the row keeps its React key while it is edited.
   */
  onChange: (rule: QueryRule) => void;
  onRemove: () => void;
}

/** One rule, laid out like a sentence; on a phone, a small card. */
export function QueryRuleRow<Row>(props: QueryRuleRowProps<Row>) {
  const { filter, rule, isFirst, isTried, onChange, onRemove } = props;
  const { t } = useTexts();
  const { fields } = filter;
  // Falls back to the first field if the rule names an unknown one, so the selects below show the
  // field that is really compared.
  const field = fieldOf(rule, fields);
  return (
    <fieldset className="rule tray whole">
      {isFirst || !filter.all ? (
        <strong>{t(isFirst ? 'queryFilter.where' : 'queryFilter.and')}</strong>
      ) : (
        <SelectField
          label={t('queryFilter.connector')}
          value={rule.connector}
          onChange={({ target }) => onChange({ ...rule, connector: target.value as QueryRule['connector'] })}
        >
          <option value="and">{t('queryFilter.and')}</option>
          <option value="or">{t('queryFilter.or')}</option>
        </SelectField>
      )}
      <SelectField
        label={t('queryFilter.field')}
        value={field.value}
        onChange={({ target }) => onChange(resetQueryRule({ ...rule, field: target.value }, fields))}
      >
        <Options of={fields.map(({ value, label }) => [value, label])} />
      </SelectField>
      <SelectField
        label={t('queryFilter.operator')}
        value={rule.operator}
        onChange={({ target }) =>
          onChange(resetQueryRule({ ...rule, operator: target.value as Operator }, fields))
        }
      >
        <Options
          of={operatorsOf(field).map(operator => [operator, t(`queryFilter.operators.${operator}`)])}
        />
      </SelectField>
      <QueryRuleValue
        rows={filter.all?.data}
        field={field}
        rule={rule}
        isTried={isTried}
        onChange={values => onChange({ ...rule, values })}
      />
      <IconButton icon={Trash2} label={t('queryFilter.removeRule')} onClick={onRemove} />
    </fieldset>
  );
}
