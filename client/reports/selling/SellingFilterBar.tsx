/*
 * Renders the month list, the place button and the advanced filters over one `filters` object from
 * the caller, so it holds no filter state of its own. Only the choice of months is worked out
 * here, from the current date of the shop and the month that is already selected.
 */
import { QueryFilterButton } from '../../shell/filter/QueryFilterButton.tsx';
import { useTexts } from '../../shell/texts/useTexts.ts';
import { Options } from '../../shell/ui/Field.tsx';
import { useToday } from '../frame/useToday.ts';
import { nameOfMonth, recentMonthOptions } from '../period/months.ts';
import { ScopeButton } from '../scope/ScopeButton.tsx';
import type { SellingFilters } from './useSellingFilters.ts';

/** Filters of a selling report: month, places and advanced filters. */
export function SellingFilterBar({
  filters: { month, chooseMonth, scope, rules },
}: {
  filters: SellingFilters;
}) {
  const { t, language } = useTexts();
  // Gives twelve months: for 2026-03-15, they run from 2026-03 back to 2025-04.
  const recent = recentMonthOptions(useToday());
  // An older month that was stored still filters the report, so the list includes it.
  const months = month && !recent.includes(month) ? [...recent, month] : recent;
  return (
    <>
      <select
        className="input"
        aria-label={t('reports.month')}
        value={month ?? 'all'}
        onChange={({ target }) => chooseMonth(target.value)}
      >
        <option value="all">{t('reports.allMonths')}</option>
        <Options of={months.map(each => [each, nameOfMonth(each, language)])} />
      </select>
      <ScopeButton scope={scope} />
      <QueryFilterButton filter={rules.filter} title={t('reports.advancedFilters')}>
        <span className="word">{rules.text}</span>
      </QueryFilterButton>
    </>
  );
}
