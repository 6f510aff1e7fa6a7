import { ResourceAccessGrant } from '../../model/access/resourceAccessGrant.ts';
import { User } from '../../model/access/user.ts';
import { asJsonRecord, readKey } from '../../utils/input.ts';
import { isFullAccessRole, loadPermissionCheck } from '../access/permissionService.ts';
import type { RequestUser } from '../access/requestUser.ts';
import { findUserGrants, getGrantMap, replaceGrants } from '../access/resourceAccessGrantService.ts';
import { isSelfWithoutFullAccess, requireNotOwnRights } from '../access/roleRules.ts';
import { notDeleted } from '../deletedRecords.ts';
import { ACTIONS, accessOf, actionsAfterChoices, type GrantKind } from './terminalActions.ts';
import { findTerminalUsers } from './terminalVisibility.ts';

/** Actions of all users of the company at a terminal. */
export async function listStaffAccess(kind: GrantKind, terminal: number, asker: RequestUser) {
  const staff = await readStaff(kind, terminal, asker.company_id);
  return staff.map(({ user, ...member }) => {
    const { actions, fixed } = accessOf(kind, member);
    return { ...user, actions, fixed: isSelfWithoutFullAccess(asker, user.user_id) ? ACTIONS[kind] : fixed };
  });
}

/** Allows or revokes single actions of single users. All other actions stay unchanged. */
export async function changeStaffAccess(
  kind: GrantKind,
  { terminal, changes }: { terminal: number; changes: unknown },
  editor: RequestUser,
) {
  const { company_id } = editor;
  const choices = Map.groupBy(readChoices(changes), ({ user_id }) => user_id);
  const changed = [...choices.keys()];
  // Locks the users, so that simultaneous changes of the same users do not overwrite each other.
  const where = { company_id, user_id: changed };
  await User.findAll({ where, columns: ['user_id'], order: { user_id: 'asc' }, lock: true });
  const staff = await readStaff(kind, terminal, company_id, changed);
  const grants = staff.map(({ user: { user_id }, ...member }) => ({
    user_id,
    actions: actionsAfterChoices(choices.get(user_id) ?? [], kind, member),
  }));
  const isOpened = ({ user }: Colleague) =>
    choices.get(user.user_id)?.some(choice => choice.is_allowed) ?? false;
  await storeGrants(kind, { terminal, grants, staff, isOpened }, editor, changed);
}

function readChoices(changes: unknown) {
  const given = Array.isArray(changes) ? changes.map(asJsonRecord) : [];
  return given.flatMap(({ user_id, action, is_allowed }) => {
    const key = readKey(user_id);
    return key ? { user_id: key, action: String(action), is_allowed: is_allowed === true } : [];
  });
}

/** Users of a company, or some of them, with everything that determines their actions at a terminal. */
async function readStaff(kind: GrantKind, terminal: number, company_id: number, user_id?: number[]) {
  const users = await User.findAll({
    where: { company_id, user_id, ...notDeleted(User) },
    columns: ['user_id', 'username', 'full_name', 'email'],
    include: { roles: { columns: ['name'] } },
    order: { user_id: 'desc' },
  });
  const near = await findTerminalUsers(terminal, company_id);
  const grants = await ResourceAccessGrant.findAll({
    where: { company_id, user_id, resource_type: kind, resource_id: [0, terminal] },
  });
  const grantsOf = Map.groupBy(grants, grant => grant.user_id);
  const permissionsOf = new Map<string, Awaited<ReturnType<typeof loadPermissionCheck>>>();
  const staff = [];
  for (const { roles, ...user } of users) {
    const names = roles.map(({ name }) => name);
    const has = permissionsOf.get(names.join()) ?? (await loadPermissionCheck({ roles: names, company_id }));
    permissionsOf.set(names.join(), has);
    const isAdministrator = names.some(isFullAccessRole);
    const belongs = near.working.has(user.user_id) || has('posTerminals', 'readAll');
    const openings = near.invited.get(user.user_id) ?? [];
    const grants = grantsOf.get(user.user_id) ?? [];
    staff.push({
      user,
      isAdministrator,
      has,
      grants,
      belongs,
      reaches: belongs || openings.length > 0,
      isInvited: openings.some(({ resource_type }) => resource_type === kind),
    });
  }
  return staff;
}

/** Grants of all users at the terminal. */
export const listTerminalGrants = (kind: GrantKind, terminal: number, { company_id }: RequestUser) =>
  getGrantMap({ company_id, resource_type: kind, resource_id: terminal });

/** Replaces the grants of all users at the terminal. */
export async function replaceTerminalGrants(
  kind: GrantKind,
  { terminal, grants }: { terminal: number; grants: unknown },
  editor: RequestUser,
) {
  const staff = await readStaff(kind, terminal, editor.company_id);
  // An action that is already stored gives no new access, even if others were removed.
  const isOpened = ({ grants: stored }: Colleague, actions: readonly string[]) =>
    actions.some(action => !stored.some(grant => grant.resource_id === terminal && grant.action === action));
  return storeGrants(kind, { terminal, grants, staff, isOpened }, editor);
}

type Colleague = Awaited<ReturnType<typeof readStaff>>[number];

interface ChosenGrants {
  terminal: number;
  grants: unknown;
  /** Users to whom the grants apply, with their access before the change. */
  staff: readonly Colleague[];
  /** True if the change allows something new to a user, who may do `actions` afterwards. */
  isOpened: (colleague: Colleague, actions: readonly string[]) => boolean;
}

/** Stores the grants of all users, or only of `people`. Only administrators can change their own. */
async function storeGrants(
  kind: GrantKind,
  { terminal, grants, staff, isOpened }: ChosenGrants,
  editor: RequestUser,
  people?: readonly number[],
) {
  const scope = { company_id: editor.company_id, resource_type: kind, resource_id: terminal };
  const readOwn = async () => {
    const own = await findUserGrants(editor, scope);
    return String(
      own?.map(({ resource_id, action, is_allowed }) => [resource_id, action, is_allowed]).sort(),
    );
  };
  const before = await readOwn();
  const replaced = await replaceGrants(scope, grants, editor.user_id, people);
  // Grants that remain after a revocation give no access: otherwise they would open the terminal to a user who has
  // moved to another location.
  const actionsOf = new Map(replaced.map(({ user_id, actions }) => [user_id, actions]));
  const restricted = staff.filter(
    each => !each.isInvited && (each.belongs || !isOpened(each, actionsOf.get(each.user.user_id) ?? [])),
  );
  const user_id = restricted.map(({ user }) => user.user_id);
  await ResourceAccessGrant.update({ gives_access: false }, { ...scope, user_id });
  if ((await readOwn()) !== before) requireNotOwnRights(editor, editor.user_id);
  return replaced;
}
