import { roleNamesOf, usePermissions } from './permissions.ts';
import { useSession } from './session.ts';

/** What the user may change of a resource. Cashiers look and sell; they change nothing. */
export function useRights(resource: string) {
  const user = useSession()?.user;
  const { hasPermission } = usePermissions();
  const isCashier = user !== undefined && roleNamesOf(user).includes('cashier');
  const may = (action: string) => !isCashier && hasPermission(resource, action);
  return { create: may('create'), update: may('update'), delete: may('delete') };
}
