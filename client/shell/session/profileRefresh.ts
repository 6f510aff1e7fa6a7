import { useEffect } from 'react';
import { request } from './api.ts';
import { currentSession, forgetSession, landingPathOf, type SignedInUser, updateUser } from './session.ts';
import { refreshToken } from './tokenRefresh.ts';

/** Takes over what has changed of the user, who then stays signed in. */
export async function refreshProfile() {
  const before = currentSession();
  if (!before) return;
  try {
    const { data: user } = await request<SignedInUser>('/auth/profile');
    // Whoever signed out or in meanwhile is not signed back.
    if (currentSession()?.token !== before.token) return;
    if (!user.permissions || !landingPathOf(user)) return forgetSession();
    if (JSON.stringify(user) !== JSON.stringify(before.user)) updateUser(user);
  } catch (error) {
    console.warn('Failed to refresh stored user profile:', error);
  }
}

const isBusy = () => document.querySelector('[role="dialog"], [role="alertdialog"]') !== null;

const OFTEN = 10 * 60_000;

/** At the start, whenever somebody comes back to the window, and all day long: at a counter nobody ever leaves it. */
export function useProfileRefresh() {
  useEffect(() => {
    const refresh = async () => {
      // What changes of the user could take an open dialog along.
      if (!isBusy()) await refreshProfile();
      await refreshToken().catch(console.warn);
    };
    refresh();
    const timer = setInterval(refresh, OFTEN);
    window.addEventListener('focus', refresh);
    return () => {
      clearInterval(timer);
      window.removeEventListener('focus', refresh);
    };
  }, []);
}
