/*
 * Turns HTTP requests for registration, sign-in, profiles and passwords into calls of the access
 * services and wraps their results with a message. Handlers that must check or prepare something
 * first consist of two callbacks: the first gets the request, and what it returns becomes the
 * second argument of the other, which does the change. The texts given to each wrapper cover the
 * log and the failure response; a few also map an error message to a status.
 */
import {
  changePassword,
  getUserProfile,
  loginUser,
  prepareNewPassword,
  prepareRegistration,
  registerUser,
  updateUserProfile,
} from '../../services/access/authService.ts';
import {
  authenticateCompanyAdmin,
  findLoginCompanies,
  listLoginCompanies,
  setLoginCompanyActiveState,
} from '../../services/access/loginCompanyService.ts';
import {
  adminResetUserPassword,
  prepareResetPassword,
  requestPasswordRecoveryEmail,
  requireSharedToken,
} from '../../services/access/passwordRecoveryService.ts';
import { issueToken } from '../../services/access/tokenService.ts';
import { readText } from '../../utils/input.ts';
import { failureTexts, handler, nonTransactionalHandler, preparedHandler } from '../handler.ts';
import { remoteAddressOf } from '../remoteAddressOf.ts';

/**
 * `changePassword` puts its result under `secret`, not under `data` as its neighbours do, so the
 * two keys are not interchangeable. `refreshToken` builds the new token from the `user` of the
 * request alone and does not load the account again here.
 */
export const AuthController = {
  register: preparedHandler(
    { log: 'Registration error:', message: 'Internal server error during registration' },
    request => prepareRegistration(remoteAddressOf(request), request.body),
    async (_request, registration) => ({
      status: 201,
      message: 'User registered successfully',
      data: await registerUser(registration),
    }),
  ),

  login: nonTransactionalHandler(
    { log: 'Login error:', message: 'Internal server error during login' },
    async request => ({
      message: 'Login successful',
      data: await loginUser(remoteAddressOf(request), request.body),
    }),
  ),

  refreshToken: nonTransactionalHandler(
    failureTexts('refresh token', 'refreshing token'),
    async ({ user }) => ({
      message: 'Token refreshed successfully',
      data: issueToken(user),
    }),
  ),

  getProfile: handler(failureTexts('get profile', 'retrieving profile'), async ({ user }) => ({
    message: 'Profile retrieved successfully',
    data: await getUserProfile(user),
  })),

  updateProfile: handler(
    failureTexts('update profile', 'updating profile', { 'User not found': 400 }),
    async ({ user, body }) => ({
      message: 'Profile updated successfully',
      data: await updateUserProfile(user, body),
    }),
  ),

  changePassword: preparedHandler(
    failureTexts('change password', 'changing password', { 'User not found': 400 }),
    request => prepareNewPassword(remoteAddressOf(request), request.user, request.body),
    async ({ user }, passwords) => ({
      message: 'Password changed successfully',
      secret: await changePassword(user, passwords),
    }),
  ),

  getLoginCompanies: handler(failureTexts('get login companies', 'retrieving companies'), async request => {
    const search = readText(request.query.search);
    // Neither call is awaited here: the single `await` below serves both branches, and a rejection
    // surfaces there, still inside the handler.
    const found = search ? findLoginCompanies(search) : listLoginCompanies();
    // The service result is spread, so its keys stand beside `message` instead of under `data`. A
    // key named `message` in it would replace the text, because the spread comes last.
    return { message: 'Login companies retrieved successfully', ...(await found) };
  }),

  // `company_id` follows the spread so that the URL wins: a body with company 9 sent to the URL of
  // company 4 is authenticated for 4. The change then uses the id that the authentication
  // returned.
  updateLoginCompanyState: (isActive: boolean) =>
    preparedHandler(
      failureTexts('update login company state', 'updating company state'),
      request =>
        authenticateCompanyAdmin(remoteAddressOf(request), {
          ...request.body,
          company_id: request.params.id,
        }),
      async (_request, companyId) => ({
        message: `Company ${isActive ? 'reactivated' : 'deactivated'} successfully`,
        data: await setLoginCompanyActiveState(companyId, isActive),
      }),
    ),

  recoverPassword: nonTransactionalHandler(
    failureTexts('recover password', 'recovering password'),
    async ({ body }) => ({
      message: 'Password recovery email sent successfully',
      data: await requestPasswordRecoveryEmail(body),
    }),
  ),

  adminResetPassword: preparedHandler(
    failureTexts('admin password reset', 'resetting password'),
    async request => {
      // Without a Bearer header the match is null, the empty array leaves `token` undefined, and
      // the default reads the other header. "Bearer abc" gives "abc", and the other header is
      // ignored.
      const [, token = request.get('x-admin-ingest-token')] =
        /^Bearer (.*)/.exec(request.get('authorization') ?? '') ?? [];
      // The return value is unused, so only an error thrown here stops the request. It has to stay
      // ahead of the reading of the body.
      requireSharedToken(token);
      return prepareResetPassword(request.body);
    },
    async (_request, reset) => ({
      message: 'Password reset successfully',
      data: await adminResetUserPassword(reset),
    }),
  ),
};
