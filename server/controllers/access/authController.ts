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
import { readText } from '../../utils/input.ts';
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
    async request => ({
      message: 'Login successful',
      data: await loginUser(callerOf(request), request.body),
    }),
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
      data: await updateUserProfile(user, body),
    }),
  ),

  changePassword: handler(
    failing('change password', 'changing password', { 'User not found': 400 }),
    async request => {
      const store = await prepareNewPassword(callerOf(request), request.user, request.body);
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
      async request => ({
        message: `Company ${isActive ? 'reactivated' : 'deactivated'} successfully`,
        data: await setLoginCompanyActiveState(callerOf(request), isActive, {
          ...request.body,
          company_id: request.params.id,
        }),
      }),
      'nobody has signed in',
    ),

  recoverPassword: handler(
    failing('recover password', 'recovering password'),
    async ({ body }) => ({
      message: 'Password recovery email sent successfully',
      data: await requestPasswordRecoveryEmail(body),
    }),
    'nobody has signed in',
  ),

  adminResetPassword: handler(
    failing('admin password reset', 'resetting password'),
    async request => {
      const [, token = request.get('x-admin-ingest-token')] =
        /^Bearer (.*)/.exec(request.get('authorization') ?? '') ?? [];
      requireSharedToken(token);
      return {
        message: 'Password reset successfully',
        data: await adminResetUserPassword(request.body),
      };
    },
    'nobody has signed in',
  ),
};
