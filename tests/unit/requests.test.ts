import { afterEach, beforeAll, expect, test, vi } from 'vitest';
import { queryClient } from '../../client/shell/queryClient.ts';
import { request } from '../../client/shell/session/api.ts';
import { currentSession, type SignedInUser, signIn } from '../../client/shell/session/session.ts';
import { openTexts } from '../../client/shell/texts/useTexts.ts';

vi.mock('../../client/shell/start/deployment.ts', () => ({ deployment: { mode: 'web', serverAddress: '' } }));
beforeAll(async () => {
  vi.stubGlobal('document', { documentElement: {} });
  await openTexts('signedIn');
});
afterEach(() => vi.unstubAllGlobals());

const user = { user_id: 1, full_name: 'Rosa' } as SignedInUser;
const BROKEN = 'Algo salió mal en el servidor. Inténtalo de nuevo más tarde.';
const LOST = 'No pudimos conectar con el servidor. Revisa tu conexión e inténtalo de nuevo.';
const REFUSAL = 'La caja ya está abierta';

function theServerAnswers(status: number, message?: string) {
  const body = message === undefined ? '<html>' : JSON.stringify({ success: false, message });
  vi.stubGlobal('fetch', async () => new Response(body, { status }));
}

test.each([
  [400, 'Username already exists', 'Este nombre de usuario ya está en uso'],
  [
    400,
    'Insufficient stock for Arroz. Available quantity: 2.125',
    'No hay suficiente de Arroz. Cantidad disponible: 2,125',
  ],
  [409, REFUSAL, REFUSAL],
  [500, REFUSAL, REFUSAL],
  [200, REFUSAL, REFUSAL],
  [200, undefined, LOST],
  [500, 'Internal server error while retrieving clients', BROKEN],
  [503, 'Database connection failed. Verify that MySQL is running.', BROKEN],
  [502, undefined, BROKEN],
  [
    503,
    'The server is busy. Please try again in a moment',
    'El servidor está ocupado. Inténtalo de nuevo en un momento.',
  ],
  [
    503,
    'Error remoto DIAN (503)',
    'El servicio de facturación electrónica respondió con el error 503. Intenta de nuevo en unos minutos.',
  ],
])('a refusal with %i and "%s" reads "%s"', async (status, message, shown) => {
  signIn(user, 'token');
  theServerAnswers(status, message);
  await expect(request('/clients')).rejects.toThrow(shown);
  expect(currentSession()?.user).toBe(user);
});

test.each([
  ['JSON', { method: 'POST', body: { name: 'Rosa' } }, 20_000],
  ['a picture', { method: 'POST', body: new FormData() }, 60_000],
  ['another service', { asksOutside: true }, 75_000],
] as const)('a request that involves %s has a timeout', async (_, options, patience) => {
  signIn(user, 'token');
  const limit = vi.spyOn(AbortSignal, 'timeout').mockReturnValue(AbortSignal.abort());
  vi.stubGlobal('fetch', (_address: string, { signal }: RequestInit) => Promise.reject(signal?.reason));
  await expect(request('/clients', options)).rejects.toThrow(LOST);
  expect(limit).toHaveBeenCalledWith(patience);
  limit.mockRestore();
});

test('an expired session ends, but not the one that has replaced it', async () => {
  signIn(user, 'first');
  theServerAnswers(401, 'Token has expired');
  const late = request('/clients');
  signIn(user, 'second');
  await expect(late).rejects.toThrow();
  expect(currentSession()?.token).toBe('second');
  await expect(request('/clients')).rejects.toThrow('Tu sesión venció');
  expect(currentSession()).toBeUndefined();
});

test('after a password change in one window, the other windows take over the new session', async () => {
  const stored = new Map([['token', `x.${btoa('{"user_id":1}')}.x`]]);
  signIn(user, 'from before');
  vi.stubGlobal('localStorage', { getItem: (key: string) => stored.get(key) });
  theServerAnswers(401, 'The password was changed. Please sign in again');
  await expect(request('/clients')).rejects.toThrow();
  expect(currentSession()).toEqual({ user, token: stored.get('token') });
});

test('a window reloads when another company signs in whose user has the same id', async () => {
  const company = { company_id: 1, created_at: '2026-01-06 09:00:00' };
  const stored = new Map([
    ['token', `x.${btoa('{"user_id":1}')}.x`],
    ['user', JSON.stringify({ ...user, company, created_at: company.created_at })],
  ]);
  signIn(user, 'from before');
  const reload = vi.fn();
  vi.stubGlobal('localStorage', { getItem: (key: string) => stored.get(key) });
  vi.stubGlobal('location', { reload });
  theServerAnswers(401, 'Invalid token');
  await expect(request('/clients')).rejects.toThrow();
  expect(reload).toHaveBeenCalled();
  expect(currentSession()?.token).toBe('from before');
});

test('the retry interval is short again after a successful read', async () => {
  const read = async (...answers: boolean[]) => {
    const queryKey = ['/clients'];
    for (const isThere of answers) {
      const queryFn = async () => isThere || Promise.reject(new Error(LOST));
      await queryClient.fetchQuery({ queryKey, queryFn }).catch(() => {});
    }
    const query = queryClient.getQueryCache().find({ queryKey });
    const { refetchInterval } = queryClient.getDefaultOptions().queries ?? {};
    return typeof refetchInterval === 'function' && query && refetchInterval(query);
  };
  const first = await read(false);
  expect(await read(false, false, false)).toBeGreaterThan(Number(first));
  expect(await read(true, false)).toBe(first);
});
