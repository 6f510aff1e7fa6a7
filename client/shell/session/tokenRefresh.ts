import { request } from './api.ts';
import { decodeToken } from './decodeToken.ts';
import { currentSession, renewToken } from './session.ts';

/** Renews the token after half of its lifetime, so that it does not expire in the middle of a sale. */
export async function refreshToken() {
  const before = currentSession();
  const { iat = 0, exp = 0 } = decodeToken(before?.token);
  if (!before || Date.now() < ((iat + exp) / 2) * 1000) return;
  const { data } = await request<{ token: string }>('/auth/refresh', { method: 'POST' });
  renewToken(before.token, data.token);
}
