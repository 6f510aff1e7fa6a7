import { useState } from 'react';
import type { Reading } from '../records/lists.ts';
import { activeQueryRules, matchesQueryRules, type QueryFields, type QueryRule } from './queryFilter.ts';

/** The rules by which somebody narrows the rows that are on the device. */
export function useQueryFilter<Row>(fields: QueryFields<Row>, all: Reading<Row[]>) {
  const [rules, apply] = useState<readonly QueryRule[]>([]);
  const active = activeQueryRules(rules);
  return {
    fields,
    rows: all.data ?? [],
    rules,
    apply,
    active,
    /** What a list shows in place of the server's pages, while there are rules. */
    among: active.length > 0 ? narrow(all, active, fields) : undefined,
  };
}

export type QueryFilter<Row> = ReturnType<typeof useQueryFilter<Row>>;

const narrow = <Row>(all: Reading<Row[]>, rules: readonly QueryRule[], fields: QueryFields<Row>) => ({
  ...all,
  data: all.data?.filter(row => matchesQueryRules(row, rules, fields)),
  narrowedBy: rules,
});
