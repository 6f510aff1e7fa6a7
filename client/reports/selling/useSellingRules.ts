import { activeQueryRules, newRule, type QueryFields, readBound } from '../../shell/filter/queryFilter.ts';
import type { EditedFilter } from '../../shell/filter/useQueryFilter.ts';
import type { Translate } from '../../shell/texts/translator.ts';
import { useTexts } from '../../shell/texts/useTexts.ts';
import { usePersistentState } from '../../shell/usePersistentState.ts';
import type { SellingReportLine } from './sellingLines.ts';

/** A rule as the server reads it. */
interface AdvancedFilterRule {
  field: string;
  operator: ReturnType<typeof newRule>['operator'];
  value: string;
}

const ON_TEXT = { type: 'text', operators: ['contains', 'equals'] } as const;
const ON_NUMBERS = ['gte', 'lte', 'equals'] as const;

/** What the server can narrow the report by. It also reads the values, as it has the lines. */
const advancedFilterFields = (t: Translate): QueryFields<SellingReportLine> => {
  const words = (names: readonly ('COMPLETED' | 'PENDING' | 'CANCELLED' | 'PAID')[]) => ({
    type: 'boolean' as const,
    options: names.map(value => [value, t(`reports.words.${value}`)] as const),
  });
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
  const [rules, keep] = usePersistentState<readonly AdvancedFilterRule[]>(key, []);
  const fields = advancedFilterFields(t);
  const filter: EditedFilter<SellingReportLine> = {
    fields,
    rules: rules.map(({ value, ...rule }) => ({ ...newRule(fields), ...rule, values: [value] })),
    apply: next =>
      keep(
        activeQueryRules(next).map(({ field, operator, values: [value = ''] }) => ({
          field,
          operator,
          value,
        })),
      ),
  };
  const asSent = ({ field, operator, value }: AdvancedFilterRule) => {
    const { type } = fields.find(each => each.value === field) ?? fields[0];
    return {
      field,
      operator,
      value: type === 'money' || type === 'number' ? readBound(value, { type }) : value,
    };
  };
  return {
    filter,
    text: describeAdvancedFilters(rules.length, t),
    parameter: rules.length > 0 ? JSON.stringify(rules.map(asSent)) : undefined,
  };
}

const describeAdvancedFilters = (count: number, t: Translate): string =>
  t(count === 0 ? 'reports.advancedFilters' : 'reports.advanced', { count });
