import { FULL_ACCESS_ROLE_NAMES } from '../../shared/rights.ts';
import { db } from '../lib/database.ts';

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
       SELECT 1 FROM user_roles INNER JOIN roles ON roles.role_id = user_roles.role_id
       LEFT JOIN role_permissions ON role_permissions.role_id = roles.role_id
       LEFT JOIN permissions ON permissions.permission_id = role_permissions.permission_id
       WHERE user_roles.user_id = chosen.user_id
         AND (LOWER(roles.name) IN (:administrators) OR permissions.name = 'posTerminals.readAll')
     ) OR EXISTS (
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
    { administrators: FULL_ACCESS_ROLE_NAMES },
  );
}
