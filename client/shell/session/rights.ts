import { isCashier, usePermissions } from './permissions.ts';
import { useSession } from './session.ts';

interface Options {
  withCashiers?: boolean;
  /** Of what its form offers a choice: nobody can fill it in without having read them. */
  offers?: readonly string[];
}

/** What the user may change of a resource. Most are closed to cashiers, whatever else these are. */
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
