/*
 * Keeps a draft of the filter rules while a form edits them, and hands it to the filter on submit.
 * Each row reports its changed rule or its removal, and the draft is replaced by a new array.
 * Clearing is the exception: it reaches the filter at once and leaves the dialog open.
 */
import { Plus } from 'lucide-react';
import { useState } from 'react';
import { useTexts } from '../texts/useTexts.ts';
import { Button } from '../ui/Button.tsx';
import { FormDialog } from '../ui/FormDialog.tsx';
import { QueryRuleRow } from './QueryRuleRow.tsx';
import { activeQueryRules, fieldOf, hasUnreadableBound, newRule, type QueryRule } from './queryFilter.ts';
import type { EditedFilter } from './useQueryFilter.ts';
import './queryFilter.css';

interface QueryFilterDialogProps<Row> {
  filter: EditedFilter<Row>;
  title: string;
  onClose: () => void;
}

/** Edits the rules that filter a list. The list changes only when they are applied. */
export function QueryFilterDialog<Row>({ filter, title, onClose }: QueryFilterDialogProps<Row>) {
  const { t } = useTexts();
  const { fields, apply } = filter;
  // Keeps at least one row to fill in: removing the last rule, or clearing, leaves a blank one,
  // which activeQueryRules does not count.
  const orNew = (rules: readonly QueryRule[]) => (rules.length > 0 ? rules : [newRule(fields)]);
  // Read once on mount, so later changes of filter.rules do not reach an open draft.
  const [rules, setRules] = useState(() => orNew(filter.rules));
  const [isTried, setTried] = useState(false);
  const { length } = activeQueryRules(rules);

  const submit = () => {
    // Set before the check, because the rows show their errors only after an attempt.
    setTried(true);
    // One unreadable number holds back the whole draft. A blank bound passes, since it reads as 0.
    if (rules.some(rule => hasUnreadableBound(rule, fieldOf(rule, fields)))) return;
    apply(rules);
    onClose();
  };
  const clear = () => {
    setRules(orNew([]));
    apply([]);
  };

  return (
    <FormDialog
      title={title}
      description={t('queryFilter.description')}
      submit={t('queryFilter.apply')}
      record={filter.all}
      onSubmit={submit}
      onClose={onClose}
    >
      {rules.map((rule, index) => (
        <QueryRuleRow
          key={rule.id}
          rule={rule}
          isFirst={index === 0}
          isTried={isTried}
          filter={filter}
          onChange={changed => setRules(rules.map(each => (each === rule ? changed : each)))}
          onRemove={() => setRules(orNew(rules.filter(each => each !== rule)))}
        />
      ))}
      <div className="rule-tools with-sign whole">
        <Button icon={Plus} onClick={() => setRules([...rules, newRule(fields)])}>
          {t('queryFilter.add')}
        </Button>
        <p className="note" role="status">
          {t(length > 0 ? 'queryFilter.active' : 'queryFilter.noneActive', { count: length })}
        </p>
        {length > 0 && (
          <Button kind="quiet" onClick={clear}>
            {t('queryFilter.clear')}
          </Button>
        )}
      </div>
    </FormDialog>
  );
}
