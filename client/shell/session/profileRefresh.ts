import { useEffect } from 'react';
import { isDialogOpen } from '../ui/dialogHistory.ts';
import { request, setForbiddenHandler } from './api.ts';
import { currentSession, forgetSession, landingPathOf, type SignedInUser, updateUser } from './session.ts';
import { refreshToken } from './tokenRefresh.ts';

const DIALOG_CHECK_MS = 1000;
let lastRefresh = 0;

/** Updates the stored user after changes on the server, such as new permissions. The user stays signed in. */
export async function refreshProfile() {
  const before = currentSession()?.user;
  if (!before) return;
  lastRefresh += 1;
  const refresh = lastRefresh;
  try {
    const { data: user } = await request<SignedInUser>('/auth/profile');
    if (JSON.stringify(user) === JSON.stringify(before)) return;
    // Changed permissions could remove the screen with an open dialog.
    while (isDialogOpen()) await new Promise(resolve => setTimeout(resolve, DIALOG_CHECK_MS));
    // Meanwhile the user may have signed out, another one signed in, or a later refresh begun.
    if (currentSession()?.user !== before || refresh !== lastRefresh) return;
    if (user.permissions && landingPathOf(user)) updateUser(user);
    else forgetSession();
  } catch (error) {
    console.warn('Failed to refresh stored user profile:', error);
  }
}

let isRefreshing = false;

/** Refreshes once for all requests that are refused together, such as the lists of a screen. */
async function refreshAfterRefusal() {
  if (isRefreshing) return;
  isRefreshing = true;
  await refreshProfile();
  isRefreshing = false;
}

const REFRESH_MS = 10 * 60_000;

/**
 * Refreshes at the start, after a request without permission, on focus, and regularly, because a window at a counter
 * keeps the focus all day.
 */
export function useProfileRefresh() {
  useEffect(() => {
    const refresh = () => {
      refreshProfile();
      refreshToken().catch(console.warn);
    };
    refresh();
    setForbiddenHandler(refreshAfterRefusal);
    const timer = setInterval(refresh, REFRESH_MS);
    window.addEventListener('focus', refresh);
    return () => {
      clearInterval(timer);
      window.removeEventListener('focus', refresh);
    };
  }, []);
}
