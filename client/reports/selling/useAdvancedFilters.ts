/*
 * Converts the advanced filter rules between three forms: those stored on the device with one
 * value each, those of the filter editor with a list of values, and the JSON text for the server.
 * Stored rules are first filtered, and the editor, the count in the label and the request all
 * start from that same list, so they agree. Applying the editor writes to storage, from which the
 * next render derives everything again.
 */
import {
  activeQueryRules,
  fieldOf,
  hasUnreadableBound,
  isNumeric,
  newRule,
  type QueryFields,
  readBound,
} from '../../shell/filter/queryFilter.ts';
import type { EditedFilter } from '../../shell/filter/useQueryFilter.ts';
import type { Translate } from '../../shell/texts/translator.ts';
import { useTexts } from '../../shell/texts/useTexts.ts';
import { usePersistentState } from '../../shell/usePersistentState.ts';
import type { SellingReportLine } from './sellingLines.ts';

/** Rule in the format of the server. */
interface AdvancedFilterRule {
  field: string;
  operator: ReturnType<typeof newRule>['operator'];
  /**
   * In storage this is the text from the editor, also for numbers; `toServerRule` converts those
   * only for the request.
   */
  value: string;
}

const TEXT_FILTER = { type: 'text', operators: ['contains', 'equals'] } as const;
/**
 * Each of these compares with a single bound, which fits the one `value` that a rule stores.
 */
const NUMBER_OPERATORS = ['gte', 'lte', 'equals'] as const;

/** Fields of the advanced filters. `read` returns nothing, because the server applies the rules. */
const advancedFilterFields = (t: Translate): QueryFields<SellingReportLine> => {
  // Pairs each value with its translated text, so that a stored rule does not depend on the
  // language.
  const words = (names: readonly ('COMPLETED' | 'PENDING' | 'CANCELLED' | 'PAID')[]) => ({
    type: 'boolean' as const,
    options: names.map(value => [value, t(`reports.words.${value}`)] as const),
  });
  const read = () => undefined;
  return [
    { value: 'product', label: t('reports.product'), read, ...TEXT_FILTER },
    { value: 'sku', label: t('reports.sku'), read, ...TEXT_FILTER },
    { value: 'customer', label: t('reports.customer'), read, ...TEXT_FILTER },
    { value: 'invoice', label: t('reports.invoice'), read, ...TEXT_FILTER },
    { value: 'status', label: t('reports.status'), read, ...words(['COMPLETED', 'PENDING', 'CANCELLED']) },
    { value: 'paymentStatus', label: t('reports.payment'), read, ...words(['PAID', 'PENDING']) },
    { value: 'quantity', label: t('reports.quantity'), read, type: 'number', operators: NUMBER_OPERATORS },
    { value: 'total', label: t('reports.total'), read, type: 'money', operators: NUMBER_OPERATORS },
  ];
};

/** Advanced filters of a selling report. The device stores them under `key`. */
export function useAdvancedFilters(key: string) {
  const { t } = useTexts();
  const [stored, store] = usePersistentState<readonly AdvancedFilterRule[]>(key, []);
  const fields = advancedFilterFields(t);
  // Ignores rules without a value, which earlier versions stored, and numbers that were typed in another language:
  // "1,500" is valid in Spanish, but ambiguous in English.
  const rules = stored.filter(
    rule => rule.value.trim() && !hasUnreadableBound({ values: [rule.value] }, fieldOf(rule, fields)),
  );
  // The order of the spreads matters: `newRule` fills in what a stored rule lacks, the stored
  // field and operator replace its defaults, and `values` comes last to replace the default
  // values.
  const filter: EditedFilter<SellingReportLine> = {
    fields,
    rules: rules.map(({ value, ...rule }) => ({ ...newRule(fields), ...rule, values: [value] })),
    // Stores the first value of each rule. If there is none, the empty text makes the filter above
    // drop the rule on the next render.
    apply: next =>
      store(
        activeQueryRules(next).map(({ field, operator, values: [value = ''] }) => ({
          field,
          operator,
          value,
        })),
      ),
  };
  // Runs only on the filtered `rules`, so the numbers that reach `readBound` have already passed
  // `hasUnreadableBound`.
  const toServerRule = (rule: AdvancedFilterRule) => {
    const field = fieldOf(rule, fields);
    return { ...rule, value: isNumeric(field) ? readBound(rule.value, field) : rule.value };
  };
  return {
    filter,
    text: describeAdvancedFilters(rules.length, t),
    parameter: rules.length > 0 ? JSON.stringify(rules.map(toServerRule)) : undefined,
  };
}

const describeAdvancedFilters = (count: number, t: Translate): string =>
  t(count === 0 ? 'reports.advancedFilters' : 'reports.advanced', { count });
