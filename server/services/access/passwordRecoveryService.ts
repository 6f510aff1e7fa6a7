import { hash, timingSafeEqual } from 'node:crypto';
import { isEmail } from '../../../shared/email.ts';
import { settings } from '../../config/settings.ts';
import { Allowance } from '../../lib/allowance.ts';
import { db } from '../../lib/database.ts';
import { HttpError } from '../../lib/errors.ts';
import { preparePassword, User } from '../../model/access/user.ts';
import { readKey, readText } from '../../utils/input.ts';
import { getSetting } from '../settingsService.ts';
import { requirePasswordLength } from './accountRules.ts';
import { requestResetLink, resetAddressOf } from './accountServiceClient.ts';
import type { Credentials } from './authService.ts';

/** The setting that names a company's account at the service, which also serves the shops of other servers. */
const ACCOUNT_KEY = 'account_service_id';

const NOT_CONFIGURED = 'Password recovery email is not configured';

/** By the user who gets them. Whatever nobody gets counts for nobody. */
const messages = new Allowance(5);

/** Lets the account service send the user a link to a new password. The link itself never comes this way. */
export async function requestPasswordRecoveryEmail(form: Credentials) {
  const [companyId, email] = [readKey(form.company_id), readText(form.email)];
  if (!companyId) throw new HttpError(400, 'Company is required');
  if (!email || !isEmail(email)) throw new HttpError(400, 'A valid email is required');
  const user = await findUserByEmail(email, companyId);
  if (!user?.company) throw new HttpError(400, 'User email is not linked to the selected company');
  if (!user.company.is_active) throw new HttpError(403, 'Company is inactive');
  const account = await getSetting(companyId, ACCOUNT_KEY);
  const address = resetAddressOf(account?.setting_value ?? '');
  if (!address) throw new HttpError(503, NOT_CONFIGURED);
  const { user_id } = user;
  if (!messages.use(String(user_id))) {
    throw new HttpError(429, 'Too many recovery e-mails. Try again in 15 minutes');
  }

  const reply = await requestResetLink(address, { user_id, company_id: companyId });
  if (!reply) throw new HttpError(503, NOT_CONFIGURED);
  if (!reply.resetUrl) throw new HttpError(502, 'Password recovery link could not be generated');
  return {
    ...describe(user),
    sent: true,
    deliveredBy: reply.emailSent === false ? 'admin_portal_link' : 'admin_portal_email',
    expiresAt: reply.expiresAt ?? reply.resetExpiresAt ?? null,
  };
}

/** Reads the password that a user has chosen at the account service, and hashes it. */
export async function prepareResetPassword(form: Credentials & { new_password?: unknown }) {
  const [email, newPassword] = [readText(form.email), readText(form.new_password)];
  if (!email || !newPassword) throw new HttpError(400, 'Email and new password are required');
  requirePasswordLength(newPassword, 'New password');
  return { email, companyId: readKey(form.company_id), password_hash: await preparePassword(newPassword) };
}

export async function adminResetUserPassword(reset: Awaited<ReturnType<typeof prepareResetPassword>>) {
  const { email, companyId, password_hash } = reset;
  const user = await findUserByEmail(email, companyId);
  if (!user) throw new HttpError(400, 'User not found');
  await user.save({ password_hash });
  return describe(user);
}

/** Only the account service knows the token; without a setting nobody does. */
export function requireSharedToken(token = '') {
  const { sharedToken } = settings.accountService;
  const digest = (text: string) => hash('sha256', text, 'buffer');
  if (sharedToken && timingSafeEqual(digest(token), digest(sharedToken))) return;
  throw new HttpError(401, 'Invalid admin reset token');
}

/**
 * The user with the e-mail, whatever the capitals of either. One that is stored as it was typed wins, then one in
 * small letters; of several others nobody can say who is meant.
 */
async function findUserByEmail(givenEmail: string, companyId?: number) {
  const email = givenEmail.toLowerCase();
  const users = await db.select<{ user_id: number; email: string }>(
    `SELECT user_id, email FROM users
     WHERE LOWER(email) = :email AND (:companyId IS NULL OR company_id = :companyId) ORDER BY user_id`,
    { email, companyId },
  );
  const exact = [givenEmail, email].map(text => users.find(user => user.email === text)).find(Boolean);
  const match = exact ?? (users.length === 1 ? users[0] : undefined);
  return User.findByKey(match?.user_id, { include: { company: true } });
}

type UserWithCompany = NonNullable<Awaited<ReturnType<typeof findUserByEmail>>>;

function describe({ user_id, email, company_id, company }: UserWithCompany) {
  return { user_id, email, company_id, company: company?.name ?? null };
}
