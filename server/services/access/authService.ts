import { HttpError } from '../../lib/errors.ts';
import { RateLimiter } from '../../lib/rateLimiter.ts';
import { Company } from '../../model/access/company.ts';
import { preparePassword, User, verifyPassword } from '../../model/access/user.ts';
import { UserRole } from '../../model/access/userRole.ts';
import { BCRYPT } from '../../utils/constants.ts';
import { readKey, readText, trimmedText } from '../../utils/input.ts';
import { requireFound } from '../companyRecords.ts';
import {
  type AccountForm,
  findEmailHolders,
  readAccount,
  requireEmailFormat,
  requireFreeEmail,
  requirePasswordLength,
} from './accountRules.ts';
import { createDefaultRoles } from './defaultRoles.ts';
import { type RemoteAddress, tryPassword } from './passwordRateLimiter.ts';
import { getPermissionsForRoles } from './permissionService.ts';
import type { RequestUser } from './requestUser.ts';
import { issueToken, passwordFingerprintOf, type TokenClaims } from './tokenService.ts';

const WITH_ACCESS = { company: true, roles: { columns: ['role_id', 'name', 'description'] } } as const;

interface Registration extends AccountForm {
  company_name?: unknown;
  company?: { name?: unknown } | null;
}

const registrationLimiter = new RateLimiter(40);

/** Reads the registration form and hashes the password. */
export async function prepareRegistration({ connection }: RemoteAddress, form: Registration) {
  const { password, ...account } = readAccount(form);
  requireEmailFormat(account.email);
  requirePasswordLength(password);
  const name = trimmedText(form.company_name) || trimmedText(form.company?.name) || account.full_name;
  if (!registrationLimiter.consume(connection)) {
    throw new HttpError(429, 'Too many registrations. Try again in 15 minutes');
  }
  return { name, account: { ...account, password_hash: await preparePassword(password) } };
}

/** Creates a company with its first user, an administrator. */
export async function registerUser({ name, account }: Awaited<ReturnType<typeof prepareRegistration>>) {
  await requireFreeEmail(account.email);
  const { company_id } = await Company.create({ name, email: account.email });
  const { user_id } = await User.create({ ...account, company_id });
  const { role_id } = await createDefaultRoles(company_id);
  await UserRole.create({ user_id, role_id });
  return formatUserResponse(await requireUser(user_id));
}

/** Compared with the password when no user has the e-mail, so that response times do not reveal which e-mails exist. */
const DUMMY_USER = { password_hash: `$2b$${String(BCRYPT.SALT_ROUNDS).padStart(2, '0')}$${'.'.repeat(53)}` };

/** Finds the user by e-mail and password, in one company if `companyId` is given. */
export function findByCredentials(
  caller: RemoteAddress,
  email: string,
  password: string,
  companyId?: number,
) {
  return tryPassword(caller, email, async () => {
    const user = await findUserByEmail(email, companyId);
    const isMatch = await verifyPassword(user ?? DUMMY_USER, password);
    return isMatch ? user : undefined;
  });
}

/**
 * Finds a user by e-mail, in one company if `companyId` is given. Among several matches, the exact spelling wins, then
 * the one in lower case; otherwise the match is ambiguous and there is no result.
 */
export async function findUserByEmail(email: string, companyId?: number) {
  const users = await findEmailHolders(email, companyId);
  const spellings = [email, email.toLowerCase()];
  const exact = spellings.map(text => users.find(user => user.email === text)).find(Boolean);
  const match = exact ?? (users.length === 1 ? users[0] : undefined);
  return User.findByKey(match?.user_id, { include: WITH_ACCESS });
}

/** Request fields that identify an account, and its password. */
export interface Credentials {
  email?: unknown;
  password?: unknown;
  company_id?: unknown;
}

export async function loginUser(caller: RemoteAddress, form: Credentials) {
  const [email, password] = [readText(form.email), readText(form.password)];
  if (!email || !password) throw new HttpError(401, 'Email and password are required');
  const user = await findByCredentials(caller, email, password, readKey(form.company_id));
  if (!user) throw new HttpError(401, 'Invalid email or password');
  if (user.company?.is_active === false) throw new HttpError(403, 'Company is inactive');
  const roles = user.roles.map(role => role.name);
  const role_ids = user.roles.map(role => role.role_id);
  const claims = { ...user, roles, role_ids, password_mark: passwordFingerprintOf(user) };
  return { user: await formatUserResponse(user), ...issueToken(claims) };
}

/** The signed-in user, with the roles of this session. Roles assigned later apply from the next sign-in. */
export async function getUserProfile({ user_id, roles }: RequestUser) {
  const user = await requireUser(user_id);
  user.roles = user.roles.filter(({ name }) => roles.includes(name.toLowerCase()));
  return formatUserResponse(user);
}

/** The response contains no company, because the profile form does not change it. */
export async function updateUserProfile(user: RequestUser, form: Pick<AccountForm, 'full_name' | 'email'>) {
  const [full_name, email] = [readText(form.full_name), readText(form.email)];
  if (full_name === undefined && email === undefined) throw new HttpError(400, 'No valid fields to update');
  const { user_id } = user;
  if (email) await requireFreeEmail(email, user_id);
  await User.update({ full_name, email }, { user_id });
  return { ...(await getUserProfile(user)), company: null };
}

/** Verifies the current password and hashes the new one. */
export async function prepareNewPassword(
  caller: RemoteAddress,
  { user_id }: RequestUser,
  form: { current_password?: unknown; new_password?: unknown },
) {
  const [currentPassword, newPassword] = [readText(form.current_password), readText(form.new_password)];
  if (!currentPassword || !newPassword) {
    throw new HttpError(400, 'Current password and new password are required');
  }
  requirePasswordLength(newPassword, 'New password');
  const user = await requireUser(user_id);
  const account = user.email ?? String(user.user_id);
  if (!(await tryPassword(caller, account, () => verifyPassword(user, currentPassword)))) {
    throw new HttpError(400, WRONG_PASSWORD);
  }
  return { known: user.password_hash, next: await preparePassword(newPassword) };
}

const WRONG_PASSWORD = 'Current password is incorrect';

/** Stores the new password and returns a new token, because tokens issued before become invalid. */
export async function changePassword(
  session: TokenClaims,
  { known, next }: Awaited<ReturnType<typeof prepareNewPassword>>,
) {
  const { user_id } = session;
  // Fails if the password was changed since it was verified.
  const changed = await User.update({ password_hash: next }, { user_id, password_hash: known });
  if (!changed) throw new HttpError(400, WRONG_PASSWORD);
  return issueToken({ ...session, password_mark: passwordFingerprintOf(await requireUser(user_id)) });
}

async function requireUser(userId: number) {
  return requireFound(await User.findByKey(userId, { include: WITH_ACCESS }), 'User not found');
}

/** `UserResponse`: the user with company, roles and the resulting permissions. */
async function formatUserResponse(user: Awaited<ReturnType<typeof requireUser>>) {
  const company_id = user.company_id ?? 0;
  const permissions = await getPermissionsForRoles({ company_id, roles: user.roles.map(role => role.name) });
  return { ...user.toJSON(), permissions };
}
