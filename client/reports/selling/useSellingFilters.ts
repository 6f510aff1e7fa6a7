/*
 * Gathers the month, the scope and the advanced rules of a selling report and merges them into one
 * set of request parameters. The screen name is part of each storage key, so changing it abandons
 * the stored choices.
 */
import { useSession } from '../../shell/session/session.ts';
import { usePersistentState } from '../../shell/usePersistentState.ts';
import { useScope } from '../scope/useScope.ts';
import { useAdvancedFilters } from './useAdvancedFilters.ts';

/** Filters of a selling report. The device stores them separately for its table and its chart. */
export function useSellingFilters(screen: 'selling-report' | 'selling-report-chart') {
  const [chosen, chooseMonth] = usePersistentState(`reports:${screen}:month`, 'all');
  // "all" exists only as a stored choice; the request gets undefined in its place.
  const month = chosen === 'all' ? undefined : chosen;
  const scope = useScope(`reports:${screen}:scope`);
  const rules = useAdvancedFilters(`reports:${screen}:advanced`);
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
