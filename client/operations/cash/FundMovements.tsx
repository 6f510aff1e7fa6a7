/*
 * Shows recorded movements as a table with one cell for what was booked and one for the signed
 * amount. It requests nothing itself: the panel above passes in the query that also holds the
 * balances, and only the list of movements is handed on to the table, along with the query's other
 * state. Both cells derive the direction from `movement_type`, so arrow and sign agree.
 */
import { ArrowDown, ArrowLeftRight, ArrowUp } from 'lucide-react';
import type { QueryState } from '../../shell/records/lists.ts';
import { useMoney } from '../../shell/session/companySettings.ts';
import { useTexts } from '../../shell/texts/useTexts.ts';
import { CardHead } from '../../shell/ui/CardHead.tsx';
import { DataTable } from '../../shell/ui/DataTable.tsx';
import { Empty } from '../../shell/ui/Signs.tsx';
import type { FundMovement } from './fundTypes.ts';

/** Latest fund movements of an operational cycle. */
export function FundMovements({ activity }: { activity: QueryState<{ movements: FundMovement[] }> }) {
  const { t } = useTexts();
  const money = useMoney();
  return (
    <section className="card">
      <CardHead isPart title={t('operationalCash.latest')} note={t('operationalCash.currentCycle')} />
      <DataTable
        query={{ ...activity, data: activity.data?.movements }}
        keyOf={({ movement_id }) => movement_id}
        columns={[
          {
            title: t('operationalCash.movement'),
            place: 'item-cell',
            isCut: true,
            // Rendered as an element, not called as a function, because `MovementName` uses a hook
            // and needs to be a component of its own.
            cell: movement => <MovementName movement={movement} />,
          },
          {
            title: t('operationalCash.amount'),
            place: 'figure',
            isAmount: true,
            // The sign comes from the type alone. An amount of 25 with type OUT becomes '- '
            // followed by the formatted 25; anything other than IN counts as leaving.
            cell: ({ movement_type, amount }) => `${movement_type === 'IN' ? '+' : '-'} ${money(amount)}`,
          },
        ]}
        empty={
          <Empty icon={ArrowLeftRight} title={t('operationalCash.noMovements')}>
            {t('operationalCash.salesNotListed')}
          </Empty>
        }
      />
    </section>
  );
}

function MovementName({ movement }: { movement: FundMovement }) {
  const { t } = useTexts();
  // The method can be blank, in which case a text takes its place. A blank description leaves out
  // its whole paragraph.
  const { movement_type, category_name, fund_name, payment_method_name, description } = movement;
  const isEntry = movement_type === 'IN';
  // The arrow is the only sign of the direction in this cell, hence its role and label for screen
  // readers.
  const Icon = isEntry ? ArrowUp : ArrowDown;
  return (
    <div className="item with-sign">
      <span className="picture">
        <Icon role="img" aria-label={t(isEntry ? 'operationalCash.types.IN' : 'operationalCash.types.OUT')} />
      </span>
      <div>
        <strong>{category_name}</strong>
        <p className="note">
          {fund_name} · {payment_method_name || t('operationalCash.noMethod')}
        </p>
        {description && <p className="note two-lines">{description}</p>}
      </div>
    </div>
  );
}
