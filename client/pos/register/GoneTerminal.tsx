import { MonitorX } from 'lucide-react';
import { usePermissions } from '../../shell/session/permissions.ts';
import { useTexts } from '../../shell/texts/useTexts.ts';
import { DeadEnd } from '../DeadEnd.tsx';

/** The address of the counter outlives its terminal. */
export function GoneTerminal() {
  const { t } = useTexts();
  const { hasPermission } = usePermissions();
  return (
    <DeadEnd
      icon={MonitorX}
      title={t('sale.gone')}
      way={hasPermission('posTerminals', 'read') && { to: '/pos-terminals', text: t('sale.terminals') }}
    >
      {t('sale.goneNote')}
    </DeadEnd>
  );
}
