import {
  getUserProfile,
  loginUser,
  prepareNewPassword,
  registerUser,
  updateUserProfile,
} from '../../services/access/authService.ts';
import {
  findLoginCompanies,
  listLoginCompanies,
  setLoginCompanyActiveState,
} from '../../services/access/loginCompanyService.ts';
import {
  adminResetUserPassword,
  requestPasswordRecoveryEmail,
  requireSharedToken,
} from '../../services/access/passwordRecoveryService.ts';
import { issueToken } from '../../services/access/tokenService.ts';
import { requestOnce } from '../../services/requestOnceService.ts';
import { readKey, readText } from '../../utils/input.ts';
import { failing, handler } from '../answer.ts';
import { callerOf } from '../callerOf.ts';

export const AuthController = {
  register: handler(
    { log: 'Registration error:', message: 'Internal server error during registration' },
    async request => ({
      status: 201,
      message: 'User registered successfully',
      data: await registerUser(callerOf(request), request.body),
    }),
    'nobody has signed in',
  ),

  login: handler(
    { log: 'Login error:', message: 'Internal server error during login' },
    async request => {
      const { email, password, company_id } = request.body;
      return {
        message: 'Login successful',
        data: await loginUser(callerOf(request), readText(email), readText(password), readKey(company_id)),
      };
    },
    'nobody has signed in',
  ),

  refreshToken: handler(
    failing('refresh token', 'refreshing token'),
    async ({ user }) => ({ message: 'Token refreshed successfully', data: issueToken(user) }),
    'the answer is a secret',
  ),

  getProfile: handler(failing('get profile', 'retrieving profile'), async ({ user }) => ({
    message: 'Profile retrieved successfully',
    data: await getUserProfile(user),
  })),

  updateProfile: handler(
    failing('update profile', 'updating profile', { 'User not found': 400 }),
    async ({ user, body }) => ({
      message: 'Profile updated successfully',
      data: await updateUserProfile(user, {
        full_name: readText(body.full_name),
        email: readText(body.email),
      }),
    }),
  ),

  changePassword: handler(
    failing('change password', 'changing password', { 'User not found': 400 }),
    async request => {
      const { current_password, new_password } = request.body;
      const [current, wanted] = [readText(current_password), readText(new_password)];
      const store = await prepareNewPassword(callerOf(request), request.user, current, wanted);
      let data: unknown;
      const answer = await requestOnce(request, async () => {
        data = await store();
        // The answer is kept for whoever loses it, and the token is for nobody else to read.
        return { message: 'Password changed successfully' };
      });
      return { ...answer, data };
    },
    'it is prepared first',
  ),

  getLoginCompanies: handler(failing('get login companies', 'retrieving companies'), async request => {
    const search = readText(request.query.search);
    const found = search ? findLoginCompanies(callerOf(request), search) : listLoginCompanies();
    return { message: 'Login companies retrieved successfully', ...(await found) };
  }),

  updateLoginCompanyState: (isActive: boolean) =>
    handler(
      failing('update login company state', 'updating company state'),
      async request => {
        const { email, password } = request.body;
        return {
          message: `Company ${isActive ? 'reactivated' : 'deactivated'} successfully`,
          data: await setLoginCompanyActiveState(
            callerOf(request),
            isActive,
            readKey(request.params.id),
            readText(email),
            readText(password),
          ),
        };
      },
      'nobody has signed in',
    ),

  recoverPassword: handler(
    failing('recover password', 'recovering password'),
    async ({ body: { company_id, email } }) => ({
      message: 'Password recovery email sent successfully',
      data: await requestPasswordRecoveryEmail(readKey(company_id), readText(email)),
    }),
    'nobody has signed in',
  ),

  adminResetPassword: handler(
    failing('admin password reset', 'resetting password'),
    async request => {
      const [, token = request.get('x-admin-ingest-token')] =
        /^Bearer (.*)/.exec(request.get('authorization') ?? '') ?? [];
      requireSharedToken(token);
      const { email, new_password, company_id } = request.body;
      return {
        message: 'Password reset successfully',
        data: await adminResetUserPassword(readText(email), readText(new_password), readKey(company_id)),
      };
    },
    'nobody has signed in',
  ),
};
