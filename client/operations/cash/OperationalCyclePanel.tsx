/*
 * Lays out an open cycle according to the rights of the user. The actions decide which figures
 * appear, whether the cycle can be changed, and whether the form and the list are shown. Balances
 * and movements come from one query, so both are refreshed together.
 */
import { useMoney } from '../../shell/session/companySettings.ts';
import { useTexts } from '../../shell/texts/useTexts.ts';
import { Figures } from '../../shell/ui/Figures.tsx';
import { Notice } from '../../shell/ui/Signs.tsx';
import { CycleButton } from './CycleButton.tsx';
import { FundMovementForm } from './FundMovementForm.tsx';
import { FundMovements } from './FundMovements.tsx';
import { canSeeFunds } from './fundMovementValues.ts';
import type { OperationalCycle } from './fundTypes.ts';
import { useCanRecordMovements, useFundActivity } from './operationalCash.ts';

interface OperationalCyclePanelProps {
  cycle: OperationalCycle;
  /** Actions that the user may perform with the cash of its terminal. */
  actions: readonly string[];
}

/** Open operational cycle: balances of its funds, a form for movements, and the latest movements. */
export function OperationalCyclePanel({ cycle, actions }: OperationalCyclePanelProps) {
  const { t } = useTexts();
  const money = useMoney();
  const hasFunds = canSeeFunds(actions);
  const canRecord = useCanRecordMovements(actions);
  // Without the right to see a fund, the query stays disabled and sends no request.
  const activity = useFundActivity(cycle.cycle_id, hasFunds);
  // The opening base is null for users who may not see it. The 0 is never shown to them, because
  // `figures` takes this entry only with 'base.read'.
  const base = { label: t('operationalCash.base'), value: money(cycle.opening_base_amount ?? 0) };
  // Holds the place of the balances while they are loading or have failed.
  const unknown = hasFunds ? [{ label: t('operationalCash.balances'), value: undefined }] : [];
  const balances = activity.data?.balances.map(({ name, balance }) => ({
    label: name,
    value: money(balance),
  }));
  // Example: 'base.read' and two loaded balances give three figures. With no right to the base or
  // to a fund the list is empty, and the figures are left out.
  const figures = [...(actions.includes('base.read') ? [base] : []), ...(balances ?? unknown)];

  return (
    <>
      <div className="cycle-head">
        {figures.length > 0 && <Figures figures={figures} hasFailed={activity.error !== null} />}
        {actions.includes('cycle.update') && <CycleButton terminal={cycle} actions={actions} cycle={cycle} />}
      </div>
      {!canRecord && <Notice tone="brand">{t('operationalCash.mayNotBook')}</Notice>}
      <div className="cycle">
        {canRecord && <FundMovementForm cycle={cycle} actions={actions} />}
        {hasFunds && <FundMovements activity={activity} />}
      </div>
    </>
  );
}
