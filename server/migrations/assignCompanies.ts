import { db } from '../lib/database.ts';
import { DEFAULT_ROLES } from '../services/access/defaultRoles.ts';

/** Assigns a company to log entries, files and roles of versions that did not store it. */
export async function assignCompanies(added: ReadonlySet<string>): Promise<void> {
  if (added.has('logs.company_id')) await fillCompany('logs', 'user_id');
  if (added.has('files.company_id')) await fillCompany('files', 'uploaded_by');
  if (added.has('roles.company_id')) await fillRoleCompanies();
}

/** A row belongs to the company of its user. */
async function fillCompany(table: 'logs' | 'files', userColumn: string) {
  await db.run(
    `UPDATE ${table} SET company_id = (SELECT company_id FROM users WHERE users.user_id = ${table}.${userColumn})`,
  );
}

/**
 * A role belongs to the company of its users if they all belong to one. Roles with the same name stay shared, because
 * names are unique within a company; `separateRoles` merges them.
 */
async function fillRoleCompanies() {
  const repeated = await db.select<{ name: string }>(
    'SELECT name FROM roles GROUP BY name HAVING COUNT(*) > 1',
  );
  await db.run(
    `UPDATE roles SET company_id = (
       SELECT CASE WHEN MIN(users.company_id) = MAX(users.company_id) THEN MIN(users.company_id) END
       FROM user_roles INNER JOIN users ON users.user_id = user_roles.user_id
       WHERE user_roles.role_id = roles.role_id)
     WHERE name NOT IN (?)`,
    [[...DEFAULT_ROLES, ...repeated].map(({ name }) => name)],
  );
}
