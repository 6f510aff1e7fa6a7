import { MonitorX } from 'lucide-react';
import { usePermissions } from '../../shell/session/permissions.ts';
import { EmptyStateWithLink } from '../EmptyStateWithLink.tsx';

/** Shown at the address of a terminal that was deleted, or that the user may no longer use. */
export function GoneTerminal() {
  const mayChoose = usePermissions().hasPermission('posTerminals', 'read');
  return (
    <EmptyStateWithLink
      icon={MonitorX}
      title="sale.gone"
      note="sale.goneNote"
      link={mayChoose && { to: '/pos-terminals', text: 'sale.terminals' }}
    />
  );
}
