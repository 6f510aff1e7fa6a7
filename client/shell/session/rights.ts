import { isCashier, usePermissions } from './permissions.ts';
import { useSession } from './session.ts';

/** What the user may change of a resource. Most are closed to cashiers, whatever else these are. */
export function useRights(resource: string, { withCashiers = false } = {}) {
  const user = useSession()?.user;
  const { hasPermission } = usePermissions();
  const isClosed = !withCashiers && user !== undefined && isCashier(user);
  const may = (action: string) => !isClosed && hasPermission(resource, action);
  return { create: may('create'), update: may('update'), delete: may('delete') };
}
