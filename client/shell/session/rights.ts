import { isCashier, usePermissions } from './permissions.ts';
import { useSession } from './session.ts';

interface Options {
  withCashiers?: boolean;
  /** Resources that the form offers as options: without permission to read them, the user cannot fill it in. */
  offers?: readonly string[];
}

/** The user's rights to change a resource. Cashiers have none without `withCashiers`, whatever their other roles. */
export function useRights(resource: string, { withCashiers = false, offers = [] }: Options = {}) {
  const user = useSession()?.user;
  const { hasPermission } = usePermissions();
  const isClosed = !withCashiers && user !== undefined && isCashier(user);
  const may = (action: string) => !isClosed && hasPermission(resource, action);
  const canFillIn = offers.every(offered => hasPermission(offered, 'read'));
  return {
    create: canFillIn && may('create'),
    update: canFillIn && may('update'),
    delete: may('delete'),
  };
}
