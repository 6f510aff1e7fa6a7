import { db } from '../lib/database.ts';
import { ResourceAccessGrant } from '../model/access/resourceAccessGrant.ts';
import { getUserRoles } from '../services/access/roleService.ts';

/** End of an activity log entry that contains the location of a user. It is null if the location was not changed. */
const NAMED_LOCATION = '%"location_id":';

/**
 * Sets `gives_access` of each grant. Grants of users who have access to the terminal anyway do not give access: they
 * remain from a revocation. For users who have moved since, the activity log tells their location at the time of the
 * grant.
 */
export async function decideGrantAccess(added: ReadonlySet<string>): Promise<void> {
  if (!added.has('resource_access_grants.gives_access')) return;
  await db.run(
    `UPDATE resource_access_grants AS chosen SET gives_access = 0
     WHERE EXISTS (
       SELECT 1 FROM pos_terminals AS terminals WHERE terminals.terminal_id = chosen.resource_id AND (
         terminals.location_id IN (SELECT location_id FROM user_roles WHERE user_id = chosen.user_id)
         OR (
           SELECT description FROM logs
           WHERE entity_type = 'user' AND entity_id = chosen.user_id AND created_at <= chosen.created_at
             AND action IN ('create', 'update')
             AND description LIKE '${NAMED_LOCATION}%' AND description NOT LIKE '${NAMED_LOCATION}null}'
           ORDER BY log_id DESC LIMIT 1
         ) LIKE CONCAT('${NAMED_LOCATION}', terminals.location_id, '}')
       ))`,
  );
  const holders = await db.select<{ user_id: number; company_id: number }>(
    `SELECT DISTINCT users.user_id, users.company_id FROM users
     INNER JOIN resource_access_grants AS chosen
       ON chosen.user_id = users.user_id AND chosen.company_id = users.company_id
     WHERE users.deleted_at IS NULL`,
  );
  for (const { user_id, company_id } of holders) {
    if (await hasAccessToAllTerminals(user_id, company_id)) {
      await ResourceAccessGrant.update({ gives_access: false }, { user_id });
    }
  }
}

/** Decides by the company's own roles, also for users who still have the shared ones of earlier versions. */
async function hasAccessToAllTerminals(user_id: number, company_id: number) {
  const roles = await getUserRoles(user_id, company_id);
  return roles.some(
    role => role.is_full_access || role.permissions.some(({ name }) => name === 'posTerminals.readAll'),
  );
}
