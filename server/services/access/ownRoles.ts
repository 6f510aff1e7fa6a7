import type { RecordOf } from '../../lib/model/types.ts';
import { Role } from '../../model/access/role.ts';
import { UserRole } from '../../model/access/userRole.ts';

export type OwnRole = Pick<RecordOf<typeof Role>, 'role_id' | 'name' | 'company_id' | 'stands_for'>;

/** The keys by which people of the company may have the role. */
export const keysOf = ({ role_id, stands_for }: OwnRole) => [role_id, stands_for ?? role_id];

/**
 * The people keep the role that they shared: a server of the version before may still work beside this one, and knows
 * them by nothing else. What a role allows is looked up by its name in their company, so this comes before one of them
 * gets another name or is deleted.
 */
export async function separatePeople(roles: readonly OwnRole[]) {
  const others = await Role.findAll({ where: { stands_for: roles.map(({ role_id }) => role_id) } });
  for (const { role_id, stands_for, company_id } of [...roles, ...others]) {
    await UserRole.update({ role_id }, { role_id: stands_for ?? 0, 'user.company_id': company_id });
  }
}
