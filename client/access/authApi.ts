/*
 * Wraps the account requests made before sign-in, each through `requestPublicly`. The type
 * arguments state the expected answer and are not checked at run time.
 */
import { requestPublicly } from '../shell/session/api.ts';
import type { SignedInUser } from '../shell/session/session.ts';

interface Registration {
  full_name: string;
  username: string;
  company_name: string;
  email: string;
  password: string;
}

interface Credentials {
  email: string;
  password: string;
}

export const authApi = {
  // The form yields only e-mail and password, so the caller must add the `company_id` to sign in
  // to.
  login: (credentials: Credentials & { company_id: number }) =>
    requestPublicly<{ user: SignedInUser; token: string }>('/auth/login', {
      method: 'POST',
      body: credentials,
    }),

  // The spread keeps `company_name` at the top level, and `company.name` repeats it. The one
  // `email` serves both the user and the new company.
  register: (registration: Registration) =>
    requestPublicly<SignedInUser>('/auth/register', {
      method: 'POST',
      body: {
        ...registration,
        company: {
          name: registration.company_name,
          email: registration.email,
          source: 'self_service_onboarding',
        },
      },
    }),

  /** An administrator of the company takes it out of service, or back into it. */
  setLoginCompanyState: (companyId: number, action: 'deactivate' | 'reactivate', credentials: Credentials) =>
    requestPublicly(`/auth/login-companies/${companyId}/${action}`, { method: 'POST', body: credentials }),

  recoverPassword: (company_id: number, email: string) =>
    requestPublicly<{ deliveredBy: 'admin_portal_email' | 'admin_portal_link' }>('/auth/recover-password', {
      method: 'POST',
      body: { company_id, email },
    }),
};
