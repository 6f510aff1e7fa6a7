import { useMemo, useState } from 'react';
import type { Reading } from '../records/lists.ts';
import type { Language } from '../texts/language.ts';
import { useTexts } from '../texts/useTexts.ts';
import { activeQueryRules, matchesQueryRules, type QueryFields, type QueryRule } from './queryFilter.ts';

/** The rules by which somebody narrows the rows that are on the device. */
export function useQueryFilter<Row>(fields: QueryFields<Row>, all: Reading<Row[]>) {
  const { language } = useTexts();
  const [applied, setApplied] = useState<{ rules: readonly QueryRule[]; language?: Language }>({ rules: [] });
  // Rules ask for the words that the list shows, and another language has others.
  const rules = applied.language === language ? applied.rules : NONE;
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
    /** What a list shows in place of the server's pages, while there are rules. */
    among: active.length > 0 ? { ...all, data: found, narrowedBy: active } : undefined,
  };
}

const NONE: readonly QueryRule[] = [];

export type QueryFilter<Row> = ReturnType<typeof useQueryFilter<Row>>;

/** What the dialog changes. Without rows on the device the server runs the rules, and all of them have to hold. */
export type EditedFilter<Row> = Pick<QueryFilter<Row>, 'fields' | 'rules' | 'apply'> & {
  all?: Reading<Row[]>;
};
