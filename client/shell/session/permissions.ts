import {
  FULL_ACCESS_ROLE_NAMES,
  SALE_SCREEN_RESOURCES,
  withImpliedReadRights,
} from '../../../shared/rights.ts';
import { type SignedInUser, useSession } from './session.ts';

// These checks only decide what is shown; the server checks every permission again.

/** A user with roles: the signed-in one, or a colleague. */
type Holder = Pick<SignedInUser, 'roles'>;

export const roleNamesOf = ({ roles = [] }: Holder): string[] =>
  roles
    .map(role => (typeof role === 'string' ? role : role?.name || role?.role_name || '').toLowerCase())
    .filter(Boolean);

export function checkUserPermission(user: SignedInUser, resource: string, action: string): boolean {
  if (hasFullAccess(user)) return true;
  const isGranted = (of: string, what: string) => user.permissions?.[of]?.includes(what) ?? false;
  return withImpliedReadRights(isGranted, SALE_SCREEN_RESOURCES)(resource, action);
}

export const hasFullAccess = (user: Holder) =>
  roleNamesOf(user).some(name => FULL_ACCESS_ROLE_NAMES.includes(name));

export const isCashier = (user: SignedInUser) => roleNamesOf(user).includes('cashier');

/** Permissions of the signed-in user. */
export function usePermissions() {
  const user = useSession()?.user;
  return {
    hasFullAccess: user !== undefined && hasFullAccess(user),
    hasPermission: (resource: string, action: string) =>
      user !== undefined && checkUserPermission(user, resource, action),
  };
}
