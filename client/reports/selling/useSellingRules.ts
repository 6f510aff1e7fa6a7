/*
 * Converts advanced filter rules between three forms: the one stored on the device, the one the
 * filter editor works on, and the JSON text sent to the server. Stored rules are first checked
 * against the current fields, and only those that pass reach the editor, the count in the label
 * and the request. Edits go back through apply, which stores them and so starts the same path
 * again.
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

/** A rule as the server reads it. */
interface AdvancedFilterRule {
  field: string;
  operator: ReturnType<typeof newRule>['operator'];
  /**
   * Kept as the user typed it, also for numbers; asSent converts it for the request.
   */
  value: string;
}

const ON_TEXT = { type: 'text', operators: ['contains', 'equals'] } as const;
const ON_NUMBERS = ['gte', 'lte', 'equals'] as const;

/** What the server can narrow the report by. It also reads the values, as it has the lines. */
const advancedFilterFields = (t: Translate): QueryFields<SellingReportLine> => {
  // Builds a choice from fixed values: the server's word is kept as the value and its translation
  // is only displayed.
  const words = (names: readonly ('COMPLETED' | 'PENDING' | 'CANCELLED' | 'PAID')[]) => ({
    type: 'boolean' as const,
    options: names.map(value => [value, t(`reports.words.${value}`)] as const),
  });
  // Code that tried to match lines in the client through these fields would find no value to
  // compare.
  const read = () => undefined;
  return [
    { value: 'product', label: t('reports.product'), read, ...ON_TEXT },
    { value: 'sku', label: t('reports.sku'), read, ...ON_TEXT },
    { value: 'customer', label: t('reports.customer'), read, ...ON_TEXT },
    { value: 'invoice', label: t('reports.invoice'), read, ...ON_TEXT },
    { value: 'status', label: t('reports.status'), read, ...words(['COMPLETED', 'PENDING', 'CANCELLED']) },
    { value: 'paymentStatus', label: t('reports.payment'), read, ...words(['PAID', 'PENDING']) },
    { value: 'quantity', label: t('reports.quantity'), read, type: 'number', operators: ON_NUMBERS },
    { value: 'total', label: t('reports.total'), read, type: 'money', operators: ON_NUMBERS },
  ];
};

/** The rules that narrow a selling report. The device keeps them under the key of the screen. */
export function useSellingRules(key: string) {
  const { t } = useTexts();
  const [kept, keep] = usePersistentState<readonly AdvancedFilterRule[]>(key, []);
  const fields = advancedFilterFields(t);
  // Earlier versions also stored rules without a value. "1,500" was clear in Spanish, and is not in English.
  const rules = kept.filter(
    rule => rule.value.trim() && !hasUnreadableBound({ values: [rule.value] }, fieldOf(rule, fields)),
  );
  // The editor holds a list of values per rule, the stored form a single one. newRule fills in
  // whatever the stored form lacks, then the stored field and operator override its defaults.
  const filter: EditedFilter<SellingReportLine> = {
    fields,
    rules: rules.map(({ value, ...rule }) => ({ ...newRule(fields), ...rule, values: [value] })),
    // Only active rules are stored, reduced to three properties. The first value is taken, or an
    // empty text if there is none.
    apply: next =>
      keep(
        activeQueryRules(next).map(({ field, operator, values: [value = ''] }) => ({
          field,
          operator,
          value,
        })),
      ),
  };
  // Numeric bounds are read as numbers at this last step, so the stored text stays as typed. Text
  // and choice values pass unchanged.
  const asSent = (rule: AdvancedFilterRule) => {
    const field = fieldOf(rule, fields);
    return { ...rule, value: isNumeric(field) ? readBound(rule.value, field) : rule.value };
  };
  // With no usable rule the parameter is undefined, not an empty JSON list.
  return {
    filter,
    text: describeAdvancedFilters(rules.length, t),
    parameter: rules.length > 0 ? JSON.stringify(rules.map(asSent)) : undefined,
  };
}

const describeAdvancedFilters = (count: number, t: Translate): string =>
  t(count === 0 ? 'reports.advancedFilters' : 'reports.advanced', { count });
