import { useMemo, useState } from 'react';
import type { QueryState } from '../records/lists.ts';
import type { Language } from '../texts/language.ts';
import { useTexts } from '../texts/useTexts.ts';
import { activeQueryRules, matchesQueryRules, type QueryFields, type QueryRule } from './queryFilter.ts';

/** Filters rows that are already on the device by rules that the user edits. */
export function useQueryFilter<Row>(fields: QueryFields<Row>, all: QueryState<Row[]>) {
  const { language } = useTexts();
  const [applied, setApplied] = useState<{ rules: readonly QueryRule[]; language?: Language }>({ rules: [] });
  // Rules contain words of the displayed language, so they are dropped when the language changes.
  const rules = applied.language === language ? applied.rules : NO_RULES;
  const active = useMemo(() => activeQueryRules(rules), [rules]);
  const { data } = all;
  const found = useMemo(
    () => (active.length > 0 ? data?.filter(row => matchesQueryRules(row, active, fields)) : undefined),
    [data, active, fields],
  );
  return {
    fields,
    all,
    rules,
    apply: (rules: readonly QueryRule[]) => setApplied({ rules, language }),
    active,
    /** While there are rules, the list shows these rows instead of the server's pages. */
    filteredRows: active.length > 0 ? { ...all, data: found, narrowedBy: active } : undefined,
  };
}

const NO_RULES: readonly QueryRule[] = [];

export type QueryFilter<Row> = ReturnType<typeof useQueryFilter<Row>>;

/**
 * The filter as the dialog edits it. Without `all`, the server evaluates the rules, and combines them only with "and".
 */
export type EditedFilter<Row> = Pick<QueryFilter<Row>, 'fields' | 'rules' | 'apply'> & {
  all?: QueryState<Row[]>;
};
