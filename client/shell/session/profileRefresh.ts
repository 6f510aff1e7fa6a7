import { useEffect } from 'react';
import { request } from './api.ts';
import { currentSession, forgetSession, landingPathOf, type SignedInUser, updateUser } from './session.ts';
import { refreshToken } from './tokenRefresh.ts';

/** Updates the stored user after changes on the server, such as new permissions. The user stays signed in. */
export async function refreshProfile() {
  const before = currentSession();
  if (!before) return;
  try {
    const { data: user } = await request<SignedInUser>('/auth/profile');
    // The user may have signed out, or another one signed in, while the request ran.
    if (currentSession()?.token !== before.token) return;
    if (!user.permissions || !landingPathOf(user)) return forgetSession();
    if (JSON.stringify(user) !== JSON.stringify(before.user)) updateUser(user);
  } catch (error) {
    console.warn('Failed to refresh stored user profile:', error);
  }
}

const isDialogOpen = () => document.querySelector('[role="dialog"], [role="alertdialog"]') !== null;

const REFRESH_MS = 10 * 60_000;

/** Refreshes at the start, on focus, and regularly, because a window at a counter keeps the focus all day. */
export function useProfileRefresh() {
  useEffect(() => {
    const refresh = async () => {
      // Changed permissions could remove the screen with an open dialog.
      if (!isDialogOpen()) await refreshProfile();
      await refreshToken().catch(console.warn);
    };
    refresh();
    const timer = setInterval(refresh, REFRESH_MS);
    window.addEventListener('focus', refresh);
    return () => {
      clearInterval(timer);
      window.removeEventListener('focus', refresh);
    };
  }, []);
}
