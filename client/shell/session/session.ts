import { createStore } from '../createStore.ts';
import { storeDurably } from '../durableStorage.ts';
import { queryClient } from '../queryClient.ts';
import { parseStored, readStored } from '../storage.ts';
import { decodeToken } from './decodeToken.ts';

/** Name, logo and formats of a company. */
export interface CompanySettings {
  name: string;
  logo_url?: string | null;
  currency?: string | null;
  date_format?: string | null;
  timezone?: string | null;
}

/** The signed-in user, as the server sends it. */
export interface SignedInUser {
  user_id: number;
  username: string;
  email: string | null;
  full_name: string;
  company_id: number | null;
  company?: ({ company_id: number; created_at: string } & CompanySettings) | null;
  roles?: readonly (string | { name?: string; role_name?: string } | null)[];
  /** Allowed actions, by resource. */
  permissions?: Readonly<Record<string, readonly string[]>>;
  created_at?: string;
  updated_at?: string;
}

interface Session {
  user: SignedInUser;
  token: string;
}

const session = createStore<Session | undefined>(undefined);

/**
 * Session whose token has expired. Its page stays open behind the sign-in form, because it may contain unsaved input.
 */
let suspended: Session | undefined;

export const currentSession = session.get;
export const useIsSignedIn = () => session.use() !== undefined;

/** The current session, or the suspended one whose page is still open. */
export const useSession = () => session.use() ?? suspended;

/**
 * Key of a user or a company, unique on a device that works with several servers. Each server numbers them from 1, also
 * after a reset, so the time of creation is added, which backups and new addresses do not change.
 */
const keyOf = (key?: number | null, created?: { created_at?: string } | null) =>
  `${key}@${created?.created_at}`;

export const userKeyOf = (user?: SignedInUser) => keyOf(user?.user_id, user);

/** Key of the company that the page works for. Data on the device is stored by this key. */
export function currentCompanyKey() {
  const { user } = session.get() ?? suspended ?? {};
  return user ? keyOf(user.company_id, user.company) : '';
}

/** Currency of that company. Components use `useSettings`, and so render again when it changes. */
export function currentCurrency(): string {
  const { company } = (session.get() ?? suspended)?.user ?? {};
  const settings = queryClient.getQueryData<CompanySettings>(['/companies/current']) ?? company;
  return settings?.currency || 'COP';
}

/** True if the same user returns to a suspended page. */
export function signIn(user: SignedInUser, token: string): boolean {
  const isBack = userKeyOf(user) === userKeyOf(suspended?.user);
  updateUser(user, token);
  // Stored last: other windows read both when the token changes.
  storeDurably('token', token);
  return isBack;
}

/** Replaces the user's token, unless the user has signed out, or another one signed in, since the request was sent. */
export function renewToken(old: string, token: string) {
  const now = currentSession();
  if (now?.token === old) signIn(now.user, token);
}

export function updateUser(user: SignedInUser, token = currentSession()?.token) {
  if (!token) return;
  storeDurably('user', JSON.stringify(user));
  session.set({ user, token });
}

/** Removes the user from the device, and everything that was read for that user. */
export function forgetSession() {
  storeDurably('token', null);
  storeDurably('user', null);
  leaveSession();
}

/**
 * Suspends the session after its token has expired. The token stays stored, so that the other windows do not reload.
 */
export const suspendSession = () => leaveSession(currentSession());

function leaveSession(suspendedSession?: Session) {
  suspended = suspendedSession;
  queryClient.clear();
  session.set(undefined);
}

/** Loads a new page, so that no data of the user stays in memory. */
export function logout() {
  forgetSession();
  location.assign('/login');
}

/** Follows sign-ins and sign-outs in other windows. */
export function followOtherWindows() {
  window.addEventListener('storage', ({ key }) => {
    if (key === 'token' || key === null) followStoredSession();
  });
  // Back/forward cache: Back would restore this page with the user who was signed in then. The page is hidden when it
  // is put into the cache, and reloads when it returns.
  window.addEventListener('pagehide', ({ persisted }) => {
    document.documentElement.hidden = persisted;
  });
  window.addEventListener('pageshow', ({ persisted }) => {
    if (persisted) location.reload();
  });
}

/** Takes over the session that another window has stored; true if it was a different one. */
export function followStoredSession(): boolean {
  const token = readStored('token');
  const current = currentSession() ?? suspended;
  if (token === (current?.token ?? null)) return false;
  // A newer token of the same user does not interrupt a sale. Another company may have a user with the same id.
  const isSameUser =
    token &&
    current &&
    decodeToken(token).user_id === current.user.user_id &&
    userKeyOf(parseStored(readStored('user')) ?? current.user) === userKeyOf(current.user);
  if (isSameUser) session.set({ ...current, token });
  else location.reload();
  return true;
}

type LandingPath = (user: SignedInUser) => string | undefined;

let findLandingPath: LandingPath = () => undefined;

/** The first screen of the user; undefined for a user without access to any screen. */
export const landingPathOf: LandingPath = user => findLandingPath(user);

/** Restores the stored session, if the user has access to any screen. The caller knows the screens. */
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
