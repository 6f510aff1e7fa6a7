import type { RecordOf } from '../../lib/model/types.ts';
import { Role } from '../../model/access/role.ts';
import { UserRole } from '../../model/access/userRole.ts';

export type CompanyRole = Pick<RecordOf<typeof Role>, 'role_id' | 'name' | 'company_id' | 'stands_for'>;

/** Ids under which users of the company may hold the role: its own, and the one of the shared role that it replaces. */
export const roleKeysOf = ({ role_id, stands_for }: CompanyRole) => [role_id, stands_for ?? role_id];

/**
 * Assigns the company's own roles to users who still hold the shared ones of earlier versions. Call it before a role is
 * renamed or deleted, because permissions are looked up by the name of the role. Not done earlier, since a server of
 * the previous version may run in parallel and knows only the shared roles.
 */
export async function replaceSharedRoleAssignments(roles: readonly CompanyRole[]) {
  const others = await Role.findAll({ where: { stands_for: roles.map(({ role_id }) => role_id) } });
  for (const { role_id, stands_for, company_id } of [...roles, ...others]) {
    await UserRole.update({ role_id }, { role_id: stands_for ?? 0, 'user.company_id': company_id });
  }
}
