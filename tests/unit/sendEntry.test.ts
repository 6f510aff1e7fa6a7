import { afterEach, beforeAll, expect, test, vi } from 'vitest';
import {
  createEntry,
  outboxEntries,
  removeEntry,
  storeEntry,
} from '../../client/shell/outbox/outboxEntries.ts';
import {
  explainUnknown,
  nextStatus,
  type RequestStatus,
  type StatusUpdate,
} from '../../client/shell/outbox/requestStatus.ts';
import {
  canRetry,
  resolveUnknownEntries,
  retryEntry,
  sendEntry,
} from '../../client/shell/outbox/sendEntry.ts';
import { type SignedInUser, signIn } from '../../client/shell/session/session.ts';
import { currentTexts, openTexts } from '../../client/shell/texts/useTexts.ts';

vi.mock('../../client/shell/start/deployment.ts', () => ({ deployment: { mode: 'web', serverAddress: '' } }));
beforeAll(async () => {
  vi.stubGlobal('document', { documentElement: {} });
  await openTexts('signedIn');
});
afterEach(() => {
  vi.unstubAllGlobals();
  for (const sent of outboxEntries()) removeEntry(sent);
});

const STORED = { sale_id: 7 };
const signInCompany = (company_id: number) => signIn({ user_id: 1, company_id } as SignedInUser, 'token');
const aSale = () =>
  createEntry({ path: '/pos-cash/sales', method: 'POST', body: { total: 5 }, title: 'Mesa 1' });

/** Response to a request: a status, the stored sale or null, the error page of a proxy, or none. */
type Reply = number | typeof STORED | null | 'proxy' | 'lost';

const refusal = { message: 'No', data: undefined };
const refused = { state: 'refused', refusal };

test.each<{ sent: Reply; asked: Reply[]; outcome: object }>([
  { sent: STORED, asked: [], outcome: { state: 'stored', stored: STORED } },
  { sent: 400, asked: [null], outcome: refused },
  // An error status does not prove that nothing is stored: the browser may have repeated the request by itself, or the
  // status comes from a proxy or a stopping server.
  ...[400, 403, 404, 413, 500].map(sent => ({
    sent,
    asked: [STORED],
    outcome: { state: 'stored', stored: STORED },
  })),
  // The session has ended, which is no refusal of the sale.
  { sent: 401, asked: [null], outcome: { state: 'neverArrived' } },
  { sent: 'lost', asked: [STORED], outcome: { state: 'stored', stored: STORED } },
  { sent: 'lost', asked: [null], outcome: { state: 'neverArrived' } },
  { sent: 502, asked: ['lost', 503, 404, STORED], outcome: { state: 'stored', stored: STORED } },
  { sent: 502, asked: ['lost', 503, 404, null], outcome: refused },
  // The error page of a proxy does not show that the request was not stored.
  { sent: 'proxy', asked: [null], outcome: { state: 'neverArrived' } },
])(
  'a request answered $sent, with the status responses $asked, ends as $outcome',
  async ({ sent, asked, outcome }) => {
    signInCompany(1);
    const sale = aSale();
    const replies = [sent, ...asked];
    const last = replies.at(-1);
    const told: string[] = [];
    vi.stubGlobal('fetch', async (address: string) => {
      told.push(address.replace('/api/pos-cash', ''));
      const reply = replies.length > 0 ? replies.shift() : last;
      if (reply === 'lost') throw new TypeError('Failed to fetch');
      if (reply === 'proxy') return new Response('<html>', { status: 502 });
      if (typeof reply === 'number') return Response.json({ message: 'No' }, { status: reply });
      return Response.json({ success: true, data: reply });
    });
    storeEntry(sale);
    const settled = sendEntry(sale);
    while (replies.length > 0) {
      // Another company signs in meanwhile and must not resolve the request.
      signInCompany(2);
      await resolveUnknownEntries();
      signInCompany(1);
      await resolveUnknownEntries();
    }
    expect(await settled).toEqual(outcome);
    expect([...new Set(told)]).toEqual(['/sales', `/sent-sales/${sale.id}`].slice(0, asked.length + 1));
  },
);

test('while nothing can be stored, the status names the reason until the server says more', async () => {
  signInCompany(1);
  const sale = aSale();
  let reply = { status: 507, message: 'The disk of the server is full' };
  vi.stubGlobal('fetch', async () => Response.json({ ...reply, success: false }, reply));
  const told = () => outboxEntries().map(({ fate }) => explainUnknown(fate, currentTexts().t));
  storeEntry(sale);
  sendEntry(sale);
  const full = 'El disco del servidor está lleno. Nada se guarda hasta que alguien libere espacio.';
  await vi.waitFor(() => expect(told()).toEqual([`${full} Seguimos preguntando si quedó guardado.`]));

  reply = { status: 403, message: 'Company is inactive' };
  await resolveUnknownEntries();
  expect(told()).toEqual(['La empresa está inactiva. Seguimos preguntando si quedó guardado.']);
  // A busy server recovers by itself.
  reply = { status: 503, message: 'The server is busy. Please try again in a moment' };
  await resolveUnknownEntries();
  expect(told()).toEqual(['No sabemos todavía si quedó guardado. Seguimos preguntando.']);
});

test('a final request status never changes', () => {
  const news: StatusUpdate[] = [
    { news: 'stored', stored: STORED },
    { news: 'lost', refusal },
    { news: 'notStored' },
    { news: 'notStored', refusal },
  ];
  const over: RequestStatus[] = [
    { state: 'stored', stored: {} },
    { state: 'refused', refusal },
    { state: 'neverArrived' },
  ];
  for (const fate of over) for (const each of news) expect(nextStatus(fate, each)).toBe(fate);
  const states = (fate: RequestStatus) => news.map(each => nextStatus(fate, each).state);
  expect(states({ state: 'onItsWay' })).toEqual(['stored', 'unknown', 'neverArrived', 'refused']);
  expect(states({ state: 'unknown', refusal })).toEqual(['stored', 'unknown', 'refused', 'refused']);
});

test.each([
  { content: 'goods', body: { quantity: 24 } },
  { content: 'a picture', body: new FormData() },
])('$content that never arrived are sent again once, complete, and reported as stored', async ({ body }) => {
  if (body instanceof FormData) body.set('quantity', '24');
  signInCompany(1);
  const first = createEntry({ path: '/stockMovements', method: 'POST', body, title: '24 Cerveza' });
  const stored: string[] = [];
  vi.stubGlobal('fetch', async (address: string, { body }: { body?: string | FormData }) => {
    if (address.includes('sent-sales'))
      return Response.json({ success: true, data: stored.some(id => address.endsWith(id)) ? STORED : null });
    const form = body instanceof FormData ? Object.fromEntries(body) : JSON.parse(body ?? '');
    // The first request is lost, and only the response of the second one.
    if (form.request_id !== first.id) stored.push(form.request_id);
    expect(Number(form.quantity)).toBe(24);
    throw new TypeError('Failed to fetch');
  });
  storeEntry(first);
  await sendEntry(first);
  const [lost = first] = outboxEntries();
  expect(lost.fate).toEqual({ state: 'neverArrived' });
  await Promise.all([retryEntry(lost), retryEntry(lost)]);
  expect(outboxEntries().map(({ fate }) => fate)).toEqual([{ state: 'stored', stored: STORED }]);
  expect(stored).toHaveLength(1);
});

test('a dismissed notice does not return with a late status response', async () => {
  signInCompany(1);
  const sale = aSale();
  const answers: (() => void)[] = [];
  vi.stubGlobal('fetch', async (address: string) => {
    if (!address.includes('sent-sales')) throw new TypeError('Failed to fetch');
    await new Promise<void>(resolve => answers.push(resolve));
    return Response.json({ success: true, data: STORED });
  });
  storeEntry(sale);
  const settled = sendEntry(sale);
  await vi.waitUntil(() => answers.length === 1);
  const asking = resolveUnknownEntries();
  answers[0]?.();
  expect(await settled).toEqual({ state: 'stored', stored: STORED });
  removeEntry(sale);
  answers[1]?.();
  await asking;
  expect(outboxEntries()).toEqual([]);
});

test.each([
  { price: 2500, sent: [250], told: 'stored' },
  { price: 2600, sent: [], told: 'No quedó guardado, y desde entonces alguien cambió lo mismo.' },
])(
  'a price change that was not stored is sent again only while the price is still the old one ($price): $told',
  async ({ price, sent, told }) => {
    signInCompany(1);
    const address = '/products/1';
    const before = { address, data: { selling_price: 2500 } };
    const edit = createEntry({
      ...{ method: 'PUT', path: address, body: { selling_price: 250 }, title: 'Queso' },
      before,
    });
    storeEntry({ ...edit, fate: { state: 'neverArrived' } });
    const stored: number[] = [];
    vi.stubGlobal('fetch', async (_address: string, { method, body }: { method: string; body: string }) => {
      if (method === 'PUT') stored.push(JSON.parse(body).selling_price);
      return Response.json({ success: true, data: { selling_price: price } });
    });
    for (const each of outboxEntries()) await retryEntry(each);
    expect(stored).toEqual(sent);
    expect(JSON.stringify(outboxEntries().map(({ fate }) => fate))).toContain(told);
    expect(outboxEntries().some(canRetry)).toBe(sent.length > 0);
  },
);

test('an entry keeps its place among the others when its status changes', () => {
  signInCompany(1);
  const sales = [1, 2, 3].map(sentAt => ({ ...aSale(), sentAt }));
  for (const sale of sales) storeEntry(sale);
  for (const sale of sales.slice(0, 2)) storeEntry({ ...sale, fate: { state: 'neverArrived' } });
  expect(outboxEntries().map(({ sentAt }) => sentAt)).toEqual([1, 2, 3]);
});

test('an inactive window does not report a request that another one has already settled', async () => {
  const device = new Map<string, string>();
  vi.stubGlobal('localStorage', {
    getItem: (key: string) => device.get(key) ?? null,
    setItem: (key: string, text: string) => device.set(key, text),
    removeItem: (key: string) => device.delete(key),
  });
  signInCompany(1);
  const delivery = createEntry({ method: 'POST', path: '/stockMovements', title: '24 Cerveza' });
  storeEntry(delivery);
  vi.stubGlobal('fetch', async (address: string) => {
    if (!address.includes('sent-sales')) throw new TypeError('Failed to fetch');
    return Response.json({ success: true, data: null });
  });
  device.delete(`sent:${delivery.id}`);
  expect(await sendEntry(delivery)).toBeUndefined();
  expect([...device.keys()].filter(key => key.startsWith('sent:'))).toEqual([]);
});
