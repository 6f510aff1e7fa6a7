import { FULL_ACCESS_ROLE_NAMES } from '../../shared/rights.ts';
import { db } from '../lib/database.ts';
import { Role } from '../model/access/role.ts';
import { UserRole } from '../model/access/userRole.ts';

/**
 * Gives each company its own copies of roles that companies shared in earlier versions: roles without a company, and
 * those of its users. Two roles that only the owner of the server assigns are copied only for companies whose users
 * have them. Duplicates are copied as one role with the permissions of all, because permissions are looked up by the
 * name of a role.
 */
export async function separateRoles() {
  // Locks out another server that may be starting at the same time.
  await Role.findOne({ where: { company_id: null, name: 'admin' }, lock: true });
  await reassignDuplicateRoles();
  const [newest] = await db.select<{ role_id: number }>('SELECT MAX(role_id) AS role_id FROM roles');
  await db.run(
    `INSERT INTO roles (name, description, company_id, stands_for)
     SELECT roles.name, MIN(roles.description), used.company_id, MIN(roles.role_id)
     FROM (
       SELECT companies.company_id, common.role_id FROM companies INNER JOIN roles AS common
       ON common.company_id IS NULL AND common.name NOT IN ('maestro', 'superadmin')
       UNION SELECT users.company_id, user_roles.role_id
       FROM users INNER JOIN user_roles ON user_roles.user_id = users.user_id
     ) AS used INNER JOIN roles ON roles.role_id = used.role_id AND COALESCE(roles.company_id, 0) <> used.company_id
     WHERE NOT EXISTS (
       SELECT 1 FROM roles AS own WHERE own.company_id = used.company_id AND own.name IN ('admin', roles.name))
     GROUP BY used.company_id, roles.name`,
  );
  await db.run(
    `INSERT INTO role_permissions (role_id, permission_id, created_at, updated_at)
     SELECT own.role_id, allowed.permission_id, MIN(allowed.created_at), MIN(allowed.updated_at)
     FROM roles AS own INNER JOIN roles AS replaced ON replaced.role_id = own.stands_for
     INNER JOIN roles AS alike ON alike.name = replaced.name
       AND (alike.company_id IS NULL OR alike.company_id = replaced.company_id)
     INNER JOIN role_permissions AS allowed ON allowed.role_id = alike.role_id
     WHERE own.role_id > :newest AND own.name NOT IN (:fullAccess)
     GROUP BY own.role_id, allowed.permission_id`,
    { newest: newest?.role_id ?? 0, fullAccess: FULL_ACCESS_ROLE_NAMES },
  );
}

/** Assigns the first of several shared roles with the same name to the users of all: `stands_for` can name only one. */
async function reassignDuplicateRoles() {
  const shared = await Role.findAll({ where: { company_id: null }, order: { role_id: 'asc' } });
  for (const [first, ...others] of Map.groupBy(shared, role => role.name).values()) {
    const role_id = others.map(role => role.role_id);
    if (role_id.length > 0) await UserRole.update({ role_id: first?.role_id }, { role_id });
  }
}
