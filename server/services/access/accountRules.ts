import { isEmail } from '../../../shared/email.ts';
import { db } from '../../lib/database.ts';
import { HttpError } from '../../lib/errors.ts';
import { not } from '../../lib/model/conditions.ts';
import { Role } from '../../model/access/role.ts';
import { User } from '../../model/access/user.ts';
import { readText, trimmedText } from '../../utils/input.ts';

/** Required fields of a new user, both for registration and for users that an administrator adds. */
interface Account {
  username: string;
  email: string;
  full_name: string;
  password: string;
}

export type AccountForm = { [Field in keyof Account]?: unknown };

export function readAccount(form: AccountForm): Account {
  const username = trimmedText(form.username);
  const email = readText(form.email);
  const full_name = trimmedText(form.full_name);
  const password = readText(form.password);
  if (username && email && full_name && password) return { username, email, full_name, password };
  throw new HttpError(400, 'All fields are required: username, email, full_name, password');
}

export function requireEmailFormat(email: string) {
  if (!isEmail(email)) throw new HttpError(400, 'Invalid email format');
}

export function requirePasswordLength(password: string, name = 'Password') {
  if (password.length < 6) throw new HttpError(400, `${name} must be at least 6 characters long`);
}

/** Users with an e-mail, in one company if `companyId` is given. Ignores case, because a colleague may have typed it. */
export const findEmailHolders = (email: string, companyId?: number) =>
  db.select<{ user_id: number; email: string }>(
    `SELECT user_id, email FROM users
     WHERE LOWER(email) = LOWER(:email) AND (:companyId IS NULL OR company_id = :companyId) ORDER BY user_id`,
    { email, companyId },
  );

/**
 * Refuses an e-mail that another user has, in any company. Call it in the transaction that stores the e-mail: there is
 * no unique key, so on MySQL the lock on one row serializes these transactions.
 */
export async function requireFreeEmail(email: string, ownUserId = 0) {
  await Role.findOne({ where: { company_id: null, name: 'admin' }, lock: true });
  const holders = await findEmailHolders(email);
  // Users of earlier versions may differ by case only. They keep their e-mails.
  if (holders.some(user => user.user_id === ownUserId && user.email === email)) return;
  const message = ownUserId ? 'Email already exists' : 'User with this email already exists';
  if (holders.some(user => user.user_id !== ownUserId)) throw new HttpError(400, message);
}

/** Usernames are unique per company only, since users sign in by e-mail. */
export async function requireFreeUsername(username: string, company_id: number, ownUserId = 0) {
  const holder = await User.findOne({ where: { company_id, username, user_id: not(ownUserId) } });
  if (holder) throw new HttpError(400, 'Username already exists');
}
