/*
 * Shows how many rules filter a list, opens the dialog that edits them, and puts the active rules
 * into words beside a button that clears them. The rules live in the filter object that the caller
 * passes in; only whether the dialog is open is kept here.
 */
import { SlidersHorizontal } from 'lucide-react';
import { type ReactNode, useState } from 'react';
import { useTexts } from '../texts/useTexts.ts';
import { Button } from '../ui/Button.tsx';
import { QueryFilterDialog } from './QueryFilterDialog.tsx';
import { activeQueryRules, describeQueryRule, fieldOf } from './queryFilter.ts';
import type { EditedFilter, QueryFilter } from './useQueryFilter.ts';
import '../ui/signs.css';

interface QueryFilterButtonProps<Row> {
  filter: EditedFilter<Row>;
  /** Title of the dialog. */
  title: string;
  /** Label of the button; by default, the number of rules. */
  children?: ReactNode;
}

/** Button with the number of active rules. Opens the dialog that edits them. */
export function QueryFilterButton<Row>({ filter, title, children }: QueryFilterButtonProps<Row>) {
  const { t } = useTexts();
  // The dialog is mounted only while this is true, so each opening starts a new draft from the
  // filter's rules and closing drops what was not applied.
  const [isOpen, setOpen] = useState(false);
  // Rules whose values are all blank are not counted, so one untouched rule leaves the button
  // plain.
  const { length } = activeQueryRules(filter.rules);
  return (
    <>
      <Button icon={SlidersHorizontal} kind={length > 0 ? 'soft' : undefined} onClick={() => setOpen(true)}>
        {children ?? t(length > 0 ? 'queryFilter.count' : 'queryFilter.filters', { count: length })}
      </Button>
      {isOpen && <QueryFilterDialog filter={filter} title={title} onClose={() => setOpen(false)} />}
    </>
  );
}

/** The active rules, in words. */
export function QueryFilterChips<Row>({ filter }: { filter: QueryFilter<Row> }) {
  const { t } = useTexts();
  // Without active rules there is nothing to clear either, so the button goes too.
  if (filter.active.length === 0) return null;
  return (
    <ul className="active-rules row">
      {filter.active.map((rule, index) => (
        <li key={rule.id} className="badge brand">
          <strong>{t(`queryFilter.${index === 0 ? 'where' : rule.connector}`)}</strong>{' '}
          {describeQueryRule(rule, fieldOf(rule, filter.fields), t)}
        </li>
      ))}
      <li>
        <Button kind="quiet" onClick={() => filter.apply([])}>
          {t('queryFilter.clear')}
        </Button>
      </li>
    </ul>
  );
}
