import {
  changeUserPassword,
  getUserProfile,
  loginUser,
  registerUser,
  updateUserProfile,
} from '../../services/access/authService.ts';
import { listLoginCompanies, setLoginCompanyActiveState } from '../../services/access/loginCompanyService.ts';
import {
  adminResetUserPassword,
  requestPasswordRecoveryEmail,
  requireSharedToken,
} from '../../services/access/passwordRecoveryService.ts';
import { issueToken } from '../../services/access/tokenService.ts';
import { readKey, readText } from '../../utils/input.ts';
import { answer } from '../answer.ts';
import { callerOf } from '../callerOf.ts';

export const AuthController = {
  register: answer(
    async request => ({
      status: 201,
      message: 'User registered successfully',
      data: await registerUser(callerOf(request), request.body),
    }),
    { log: 'Registration error:', message: 'Internal server error during registration' },
  ),

  login: answer(
    async request => {
      const { email, password, company_id } = request.body;
      return {
        message: 'Login successful',
        data: await loginUser(callerOf(request), readText(email), readText(password), readKey(company_id)),
      };
    },
    { log: 'Login error:', message: 'Internal server error during login' },
  ),

  refreshToken: answer(
    async ({ user }) => ({
      message: 'Token refreshed successfully',
      data: issueToken(user),
    }),
    { log: 'Refresh token error:', message: 'Internal server error while refreshing token' },
  ),

  getProfile: answer(
    async ({ user }) => ({
      message: 'Profile retrieved successfully',
      data: await getUserProfile(user),
    }),
    { log: 'Get profile error:', message: 'Internal server error while retrieving profile' },
  ),

  updateProfile: answer(
    async ({ user, body }) => ({
      message: 'Profile updated successfully',
      data: await updateUserProfile(user, {
        full_name: readText(body.full_name),
        email: readText(body.email),
      }),
    }),
    {
      log: 'Update profile error:',
      message: 'Internal server error while updating profile',
      statuses: { 'User not found': 400 },
    },
  ),

  changePassword: answer(
    async request => {
      const { current_password, new_password } = request.body;
      const [current, wanted] = [readText(current_password), readText(new_password)];
      return {
        message: 'Password changed successfully',
        data: await changeUserPassword(callerOf(request), request.user, current, wanted),
      };
    },
    {
      log: 'Change password error:',
      message: 'Internal server error while changing password',
      statuses: { 'User not found': 400 },
    },
  ),

  getLoginCompanies: answer(
    async () => ({
      message: 'Login companies retrieved successfully',
      data: await listLoginCompanies(),
    }),
    { log: 'Get login companies error:', message: 'Internal server error while retrieving companies' },
  ),

  updateLoginCompanyState: (isActive: boolean) =>
    answer(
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
      {
        log: 'Update login company state error:',
        message: 'Internal server error while updating company state',
      },
    ),

  recoverPassword: answer(
    async ({ body: { company_id, email } }) => ({
      message: 'Password recovery email sent successfully',
      data: await requestPasswordRecoveryEmail(readKey(company_id), readText(email)),
    }),
    { log: 'Recover password error:', message: 'Internal server error while recovering password' },
  ),

  adminResetPassword: answer(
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
    { log: 'Admin password reset error:', message: 'Internal server error while resetting password' },
  ),
};
