import { hash, timingSafeEqual } from 'node:crypto';
import { isEmail } from '../../../shared/email.ts';
import { settings } from '../../config/settings.ts';
import { HttpError } from '../../lib/errors.ts';
import { RateLimiter } from '../../lib/rateLimiter.ts';
import { preparePassword } from '../../model/access/user.ts';
import { readKey, readText } from '../../utils/input.ts';
import { getSetting } from '../settingsService.ts';
import { requirePasswordLength } from './accountRules.ts';
import { passwordResetUrlOf, requestResetLink } from './accountServiceClient.ts';
import { type Credentials, findUserByEmail } from './authService.ts';

/** Setting with the company's account id at the account service, which several servers share. */
const ACCOUNT_SETTING_KEY = 'account_service_id';

const NOT_CONFIGURED = 'Password recovery email is not configured';

/** Limit per recipient. Requests that send no e-mail do not count. */
const recoveryEmailLimiter = new RateLimiter(5);

/** Makes the account service e-mail a password reset link to the user. The response does not contain the link. */
export async function requestPasswordRecoveryEmail(form: Credentials) {
  const [companyId, email] = [readKey(form.company_id), readText(form.email)];
  if (!companyId) throw new HttpError(400, 'Company is required');
  if (!email || !isEmail(email)) throw new HttpError(400, 'A valid email is required');
  const user = await findUserByEmail(email, companyId);
  if (!user?.company) throw new HttpError(400, 'User email is not linked to the selected company');
  if (!user.company.is_active) throw new HttpError(403, 'Company is inactive');
  const account = await getSetting(companyId, ACCOUNT_SETTING_KEY);
  const address = passwordResetUrlOf(account?.setting_value ?? '');
  if (!address) throw new HttpError(503, NOT_CONFIGURED);
  const { user_id } = user;
  if (!recoveryEmailLimiter.consume(String(user_id))) {
    throw new HttpError(429, 'Too many recovery e-mails. Try again in 15 minutes');
  }

  const reply = await requestResetLink(address, { user_id, company_id: companyId });
  if (!reply) throw new HttpError(503, NOT_CONFIGURED);
  if (!reply.resetUrl) throw new HttpError(502, 'Password recovery link could not be generated');
  return {
    ...userSummaryOf(user),
    sent: true,
    deliveredBy: reply.emailSent === false ? 'admin_portal_link' : 'admin_portal_email',
    expiresAt: reply.expiresAt ?? reply.resetExpiresAt ?? null,
  };
}

/** Reads and hashes the new password that the user has set at the account service. */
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
  return userSummaryOf(user);
}

/** Verifies the token shared with the account service. Without a configured token, all requests are refused. */
export function requireSharedToken(token = '') {
  const { sharedToken } = settings.accountService;
  const digest = (text: string) => hash('sha256', text, 'buffer');
  if (sharedToken && timingSafeEqual(digest(token), digest(sharedToken))) return;
  throw new HttpError(401, 'Invalid admin reset token');
}

type UserWithCompany = NonNullable<Awaited<ReturnType<typeof findUserByEmail>>>;

function userSummaryOf({ user_id, email, company_id, company }: UserWithCompany) {
  return { user_id, email, company_id, company: company?.name ?? null };
}
