import { type SignedInUser, useSession } from './session.ts';

// The server tests every right again; here they only decide what is shown.

const ADMIN_ROLE_NAMES = ['admin', 'maestro', 'superadmin'];

export const roleNamesOf = ({ roles = [] }: SignedInUser): string[] =>
  roles
    .map(role => (typeof role === 'string' ? role : role.name || role.role_name || '').toLowerCase())
    .filter(Boolean);

export function checkUserPermission(user: SignedInUser, resource: string, action: string): boolean {
  if (roleNamesOf(user).some(name => ADMIN_ROLE_NAMES.includes(name))) return true;
  return user.permissions?.[resource]?.includes(action) ?? false;
}

export const isCashier = (user: SignedInUser) => roleNamesOf(user).includes('cashier');

/** What the signed-in user may do. */
export function usePermissions() {
  const user = useSession()?.user;
  return {
    hasPermission: (resource: string, action: string) =>
      user !== undefined && checkUserPermission(user, resource, action),
  };
}
