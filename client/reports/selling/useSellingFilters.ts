import { useSession } from '../../shell/session/session.ts';
import { usePersistentState } from '../../shell/usePersistentState.ts';
import { useScope } from '../scope/useScope.ts';
import { useSellingRules } from './useSellingRules.ts';

/** What narrows a selling report. Its table and its chart have choices of their own, which the device keeps. */
export function useSellingFilters(screen: 'selling-report' | 'selling-report-chart') {
  const [chosen, chooseMonth] = usePersistentState(`reports:${screen}:month`, 'all');
  const month = chosen === 'all' ? undefined : chosen;
  const scope = useScope(`reports:${screen}:scope`);
  const rules = useSellingRules(`reports:${screen}:advanced`);
  const company_id = useSession()?.user.company_id;
  return {
    month,
    chooseMonth,
    scope,
    rules,
    parameters: {
      company_id,
      month,
      ...scope.parameters,
      advanced_filters: rules.parameter,
    },
  };
}

export type SellingFilters = ReturnType<typeof useSellingFilters>;
