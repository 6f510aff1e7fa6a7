import { storeLasting } from '../disk.ts';
import { queryClient } from '../queryClient.ts';
import { parseStored, readStored } from '../storage.ts';
import { createStore } from '../store.ts';
import { readToken } from './token.ts';

/** How a company shows itself, and how it writes money and dates. */
export interface CompanySettings {
  name: string;
  logo_url?: string | null;
  currency?: string | null;
  date_format?: string | null;
  timezone?: string | null;
}

/** The signed-in user, as the server tells it. */
export interface SignedInUser {
  user_id: number;
  username: string;
  email: string | null;
  full_name: string;
  company_id: number | null;
  company?: ({ company_id: number; created_at: string } & CompanySettings) | null;
  roles?: readonly (string | { name?: string; role_name?: string } | null)[];
  /** The actions that the user may do, by resource. */
  permissions?: Readonly<Record<string, readonly string[]>>;
  created_at?: string;
  updated_at?: string;
}

interface Session {
  user: SignedInUser;
  token: string;
}

const session = createStore<Session | undefined>(undefined);

/** Whose page waits behind the door until she signs in again: she may have typed in it. */
let left: Session | undefined;

export const currentSession = session.get;
export const useIsSignedIn = () => session.use() !== undefined;

/** The session that the page is for, also while it waits. */
export const useSession = () => session.use() ?? left;

/**
 * Tells a person, or a company, from all others that a device ever works for. Each server counts them from 1, and so does
 * a shop that begins anew; the moment of their making goes with them into a backup, and to another address.
 */
const markOf = (key?: number | null, made?: { created_at?: string } | null) => `${key}@${made?.created_at}`;

export const personOf = (user?: SignedInUser) => markOf(user?.user_id, user);

/** The one that the page works for; what the device keeps of its work belongs to it. */
export function currentCompany() {
  const { user } = session.get() ?? left ?? {};
  return user ? markOf(user.company_id, user.company) : '';
}

/** Tells whether somebody comes back to the page that she has left. */
export function signIn(user: SignedInUser, token: string): boolean {
  const isBack = personOf(user) === personOf(left?.user);
  updateUser(user, token);
  // Last, for other windows read both when they hear of it.
  storeLasting('token', token);
  return isBack;
}

/** The user goes on with a newer token, unless somebody signed out or in since the old one was sent. */
export function renewToken(old: string, token: string) {
  const now = currentSession();
  if (now?.token === old) signIn(now.user, token);
}

export function updateUser(user: SignedInUser, token = currentSession()?.token) {
  if (!token) return;
  storeLasting('user', JSON.stringify(user));
  session.set({ user, token });
}

/** Forgets the user and everything that was read for that user. */
export function forgetSession() {
  storeLasting('token', null);
  storeLasting('user', null);
  leaveSession();
}

/** The server takes the token no more. It stays on the device: its other windows shall not begin anew either. */
export const suspendSession = () => leaveSession(currentSession());

function leaveSession(waiting?: Session) {
  left = waiting;
  queryClient.clear();
  session.set(undefined);
}

/** Signs out by a new page, so that nothing of the user stays in memory. */
export function logout() {
  forgetSession();
  location.assign('/login');
}

/** Whoever signs out or in at one window does so at all of them. */
export function followOtherWindows() {
  window.addEventListener('storage', ({ key }) => {
    if (key === 'token' || key === null) followStoredSession();
  });
  // Whoever goes back would find the page as it was left, with whoever was signed in then. It begins anew instead, and
  // shows nothing before that.
  window.addEventListener('pagehide', ({ persisted }) => {
    document.documentElement.hidden = persisted;
  });
  window.addEventListener('pageshow', ({ persisted }) => {
    if (persisted) location.reload();
  });
}

/** Does here what another window has done with the session, and tells whether there was anything. */
export function followStoredSession(): boolean {
  const token = readStored('token');
  const current = currentSession() ?? left;
  if (token === (current?.token ?? null)) return false;
  // The same user with a newer token goes on with the sale. Another company has a user of the same number.
  const isSameUser =
    token &&
    current &&
    readToken(token).user_id === current.user.user_id &&
    personOf(parseStored(readStored('user')) ?? current.user) === personOf(current.user);
  if (isSameUser) session.set({ ...current, token });
  else location.reload();
  return true;
}

type LandingPath = (user: SignedInUser) => string | undefined;

let findLandingPath: LandingPath = () => undefined;

/** Where the user begins; nothing for somebody who has nowhere to go. */
export const landingPathOf: LandingPath = user => findLandingPath(user);

/** The session of the last visit, unless the user has nowhere to go. Whoever knows the screens says where that is. */
export function restoreSession(landingPath: LandingPath) {
  findLandingPath = landingPath;
  const [token, text] = [readStored('token'), readStored('user')];
  if (!token || !text) return;
  try {
    const user: SignedInUser = JSON.parse(text);
    if (user.permissions && landingPathOf(user)) return session.set({ user, token });
  } catch (error) {
    console.error('Failed to parse stored user data:', error);
  }
  forgetSession();
}
