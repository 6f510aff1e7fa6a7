import { MonitorX } from 'lucide-react';
import { usePermissions } from '../../shell/session/permissions.ts';
import { DeadEnd } from '../DeadEnd.tsx';

/** The address of the counter outlives its terminal. */
export function GoneTerminal() {
  const mayChoose = usePermissions().hasPermission('posTerminals', 'read');
  return (
    <DeadEnd
      icon={MonitorX}
      title="sale.gone"
      note="sale.goneNote"
      way={mayChoose && { to: '/pos-terminals', text: 'sale.terminals' }}
    />
  );
}
