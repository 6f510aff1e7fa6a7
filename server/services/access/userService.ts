/*
 * Reads and changes a company's user accounts together with their roles and work location.
 * Creating takes two steps: `prepareUser` checks the form and hashes the password, and
 * `createUser` stores its result. Updates and deletions run inside `guardLastAdministrator`, which
 * compares the number of administrators before and after, so their writes must stay in the
 * callback and be rolled back on an error. Role and location live in the links between user and
 * role, and the oldest link decides which role and location represent the user.
 */
import { HttpError } from '../../lib/errors.ts';
import { containing } from '../../lib/model/conditions.ts';
import { Role } from '../../model/access/role.ts';
import { preparePassword, User } from '../../model/access/user.ts';
import { UserRole } from '../../model/access/userRole.ts';
import { Location } from '../../model/catalog/location.ts';
import { readKey, readText, trimmedText } from '../../utils/input.ts';
import { legacyPageInfo, readPage, rowRangeOf } from '../../utils/pagination.ts';
import { normalizeName } from '../../utils/permissionCatalog.ts';
import { requireCompanyRecord, requireFound } from '../companyRecords.ts';
import { deleteOrSoftDelete, notDeleted } from '../deletedRecords.ts';
import {
  type AccountForm,
  readAccount,
  requireEmailFormat,
  requireFreeEmail,
  requireFreeUsername,
  requirePasswordLength,
} from './accountRules.ts';
import type { RequestUser } from './requestUser.ts';
import {
  guardLastAdministrator,
  requireMayAssignRole,
  requireMayChangeUser,
  requireNotOwnRights,
  requireNotOwnRole,
} from './roleRules.ts';

export interface UserForm extends AccountForm {
  /**
   * Name of a role, not its id. In an update, undefined leaves the role alone, while null or empty
   * text takes all roles away.
   */
  role?: unknown;
  /** Location where the user works. It is stored with the role, so a user without a role has none. */
  location_id?: unknown;
}

/**
 * The order of the links matters: `serializeUser`, `locationIdOf` and `readRoleChange` take the
 * first one as the user's main role.
 */
const WITH_ROLES = {
  without: ['password_hash', 'deleted_at'],
  include: {
    userRoles: {
      order: { user_role_id: 'asc' },
      include: {
        role: { columns: ['role_id', 'name', 'description'] },
        location: { columns: ['location_id', 'name'] },
      },
    },
  },
} as const;

const SEARCH_COLUMNS = ['full_name', 'username', 'email', 'roles.name'];

/** A page of a company's users. The search covers names, e-mails and role names. */
export async function listUsers(companyId: number, query: Record<string, unknown>) {
  const page = readPage(query);
  const search = readText(query.search);
  const pattern = containing(search);
  // Anything but "asc", including a missing value, sorts in descending order.
  const direction = String(query.order).toLowerCase() === 'asc' ? 'asc' : 'desc';
  // The additional sort by `user_id` gives rows with equal values a fixed order, so that they do
  // not move between pages. If the list is already sorted by `user_id`, both entries are the same
  // key.
  const { rows, count } = await User.findPage({
    ...WITH_ROLES,
    where: {
      company_id: companyId,
      ...notDeleted(User),
      ...(search && { or: SEARCH_COLUMNS.map(column => ({ [column]: pattern })) }),
    },
    order: { [String(query.sort || 'user_id')]: direction, user_id: direction },
    ...rowRangeOf(page),
  });
  return { data: rows.map(serializeUser), pagination: legacyPageInfo(page, count) };
}

export async function getUser(companyId: number, userId: unknown) {
  return serializeUser(await requireUser(companyId, userId));
}

/** Reads and checks the form of a new user, and hashes the password. */
export async function prepareUser(companyId: number, form: UserForm) {
  const { password, ...account } = readAccount(form);
  // Only the check matters here, so the result is dropped: a wrong location is refused before the
  // password is hashed. `createUser` resolves the id again to store it.
  await resolveAssignedLocationId(companyId, form.location_id);
  requireEmailFormat(account.email);
  requirePasswordLength(password);
  return { ...account, password_hash: await preparePassword(password) };
}

/** Creates a user. If the role does not exist, the user gets none. */
export async function createUser(
  company_id: number,
  account: Awaited<ReturnType<typeof prepareUser>>,
  { role: wanted, location_id: place }: UserForm,
  creator: RequestUser,
) {
  const location_id = await resolveAssignedLocationId(company_id, place);
  await requireFreeEmail(account.email);
  await requireFreeUsername(account.username, company_id);
  const role = await findRole(company_id, wanted);
  // Checked before the insert, so a forbidden role leaves no account behind. A role name that is
  // not found is merely logged, while `updateUser` refuses it.
  if (role) await requireMayAssignRole(creator, role.name);
  else if (wanted) console.log(`Role '${wanted}' not found, user created without role`);
  const { user_id } = await User.create({ ...account, company_id });
  if (role) await UserRole.create({ user_id, role_id: role.role_id, location_id });
  return getUser(company_id, user_id);
}

/** Changes the fields in the form. An empty name or e-mail leaves the stored value. */
export function updateUser(companyId: number, userId: unknown, form: UserForm, editor: RequestUser) {
  const username = trimmedText(form.username) || undefined;
  const email = trimmedText(form.email) || undefined;
  const full_name = trimmedText(form.full_name) || undefined;

  return guardLastAdministrator(companyId, async () => {
    const user = await requireUser(companyId, userId, { lock: true });
    const { user_id } = user;
    await requireMayChangeUser(editor, user_id);
    if (email) await requireFreeEmail(email, user_id);
    if (username) await requireFreeUsername(username, companyId, user_id);
    const roles = await readRoleChange(companyId, form, user, editor);
    // Forms may send the unchanged role and location along. Comparing them with the current ones
    // lets users save their own account that way, and refuses only a real change.
    if (roles && hasOtherRoles(roles, rolesOf(user))) requireNotOwnRole(editor, user_id);
    if (roles && locationIdOf(roles) !== locationIdOf(user.userRoles)) requireNotOwnRights(editor, user_id);
    await user.save({ username, email, full_name });
    // An empty list is truthy, so it gets in here and removes all links; only undefined skips
    // this. The new list has at most one role, even if the user had several.
    if (roles) {
      await UserRole.destroy({ user_id });
      await UserRole.createMany(roles.map(({ role_id, location_id }) => ({ user_id, role_id, location_id })));
    }
    return getUser(companyId, user_id);
  });
}

export function deleteUser(companyId: number, userId: unknown, editor: RequestUser) {
  return guardLastAdministrator(companyId, async () => {
    const user = await requireUser(companyId, userId, { lock: true });
    const { user_id, username, full_name } = user;
    await requireMayChangeUser(editor, user_id);
    // The links go first, because a user who is only marked as deleted would otherwise still hold
    // roles and keep `deleteRole` from deleting them.
    await UserRole.destroy({ user_id });
    await deleteOrSoftDelete(User, user_id, companyId, {
      full_name: full_name || username,
      email: null,
      // Cannot collide with other usernames, because these never start with a space.
      username: ` deleted ${user_id}`,
    });
    // The record as it was loaded, with the old name and e-mail, because the row may be gone or
    // overwritten by now.
    return user;
  });
}

async function requireUser(companyId: number, userId: unknown, { lock = false } = {}) {
  // An unreadable id becomes 0, which is expected to match nobody. Deleted users and those of
  // other companies also end in "User not found".
  const where = { company_id: companyId, user_id: readKey(userId) ?? 0, ...notDeleted(User) };
  return requireFound(await User.findOne({ ...WITH_ROLES, where, lock }), 'User not found');
}

type UserWithRoles = Awaited<ReturnType<typeof requireUser>>;

/**
 * `roles` lists all roles, but `role` and the location fields describe the first link only.
 * Without any link, these are null.
 */
function serializeUser({ userRoles, ...user }: UserWithRoles) {
  const [first] = userRoles;
  return {
    ...user,
    roles: userRoles.map(({ role }) => role),
    role: first?.role?.name ?? null,
    assigned_location_id: locationIdOf(userRoles),
    assigned_location: first?.location ?? null,
  };
}

/** Location of a user with these roles. */
const locationIdOf = ([first]: readonly { location_id: number | null }[]) => first?.location_id ?? null;

type NamedRoles = readonly { name: string }[];

const rolesOf = ({ userRoles }: UserWithRoles): NamedRoles => userRoles.flatMap(({ role }) => role ?? []);

/** Compares names instead of ids, because users may still hold shared roles of earlier versions. */
function hasOtherRoles(roles: NamedRoles, others: NamedRoles): boolean {
  // Order and duplicates do not matter. Example: "cashier" against "cashier" and "manager" differs
  // by one name, so the result is true.
  const namesOf = (list: NamedRoles) => new Set(list.map(({ name }) => name));
  return namesOf(roles).symmetricDifference(namesOf(others)).size > 0;
}

async function findRole(company_id: number, name: unknown) {
  // The shared lock keeps the role from being changed or deleted until the transaction that links
  // it to the user ends. The condition on the company means that new links point to its own role,
  // not to a shared one.
  return name
    ? Role.findOne({ where: { company_id, name: normalizeName(name) }, lock: 'shared' })
    : undefined;
}

/** The checked location id, null for none, or undefined if the form does not contain it. */
async function resolveAssignedLocationId(companyId: number, value: unknown) {
  // Callers rely on the difference between undefined and null: undefined keeps the current
  // location, null clears it. Example: "none" gives null, and "12" gives 12 if that location
  // belongs to the company.
  if (value === undefined) return undefined;
  if (value === null || value === '' || value === 'none') return null;
  const location_id = readKey(value);
  if (!location_id) throw new HttpError(400, 'Invalid location_id');
  await requireCompanyRecord(Location, location_id, companyId, 'Assigned location not found');
  return location_id;
}

/** New roles of the user, or undefined if they stay as they are. */
async function readRoleChange(companyId: number, form: UserForm, user: UserWithRoles, editor: RequestUser) {
  const place = await resolveAssignedLocationId(companyId, form.location_id);
  const [current] = user.userRoles;
  // A location alone changes nothing for a user without a role, because there is no link that
  // could store it.
  if (form.role === undefined && (place === undefined || !current)) return undefined;
  // If only the location was sent, the current role is looked up again by name, so a link to a
  // shared role becomes one to the company's own role.
  const wanted = form.role === undefined ? current?.role?.name : form.role;
  if (!wanted) return [];
  const role = await findRole(companyId, wanted);
  if (!role) throw new HttpError(400, `Role '${wanted}' not found`);
  const { role_id, name } = role;
  // A role that the user already holds is not being assigned, so the editor needs no right to give
  // it.
  if (!rolesOf(user).some(held => held.name === name)) await requireMayAssignRole(editor, name);
  // With current location 4, a form with only a new role keeps 4, and one with `location_id`
  // "none" stores null.
  return [{ role_id, name, location_id: place === undefined ? (current?.location_id ?? null) : place }];
}
