import { afterEach, beforeAll, expect, test, vi } from 'vitest';
import { askForLost, carryOut } from '../../client/shell/sending/sendOnce.ts';
import { allSent, forget, newSent } from '../../client/shell/sending/sent.ts';
import { type SignedInUser, signIn } from '../../client/shell/session/session.ts';
import { openTexts } from '../../client/shell/texts/useTexts.ts';

vi.mock('../../client/shell/start/deployment.ts', () => ({ deployment: { mode: 'web', serverAddress: '' } }));
beforeAll(async () => {
  vi.stubGlobal('document', { documentElement: {} });
  await openTexts('shop');
});
afterEach(() => vi.unstubAllGlobals());

const STORED = { sale_id: 7 };
const workFor = (company_id: number) => signIn({ user_id: 1, company_id } as SignedInUser, 'token');

/** What the server answers: a status, what it knows of the first try, or nothing that arrives. */
type Reply = number | typeof STORED | null | 'lost';

test.each<{ sent: Reply; asked: Reply[]; outcome: object }>([
  { sent: STORED, asked: [], outcome: { stored: STORED } },
  { sent: 400, asked: [], outcome: { refused: 'No', status: 400 } },
  { sent: 500, asked: [], outcome: { refused: 'No', status: 500 } },
  // A browser may have sent it twice by itself, and only the second one was turned away.
  { sent: 403, asked: [STORED], outcome: { stored: STORED } },
  { sent: 403, asked: [null], outcome: { refused: 'No', wasLost: false } },
  { sent: 'lost', asked: [STORED], outcome: { stored: STORED } },
  { sent: 'lost', asked: [null], outcome: { refused: null, wasLost: true } },
  { sent: 502, asked: ['lost', 503, 404, STORED], outcome: { stored: STORED } },
])(
  'a request answered $sent, and $asked when it was asked for, comes to $outcome',
  async ({ sent, asked, outcome }) => {
    workFor(1);
    const sale = newSent({ path: '/pos-cash/sales', method: 'POST', body: {}, title: 'Mesa 1' });
    const replies = [sent, ...asked];
    const told: string[] = [];
    vi.stubGlobal('fetch', async (address: string) => {
      told.push(address.replace('/api/pos-cash', ''));
      const reply = replies.shift();
      if (reply === 'lost') throw new TypeError('Failed to fetch');
      if (typeof reply === 'number') return Response.json({ message: 'No' }, { status: reply });
      return Response.json({ success: true, data: reply });
    });
    const carriedOut = carryOut(sale);
    while (replies.length > 0) {
      // Another company has signed in meanwhile, and knows nothing of it.
      workFor(2);
      await askForLost();
      workFor(1);
      await askForLost();
    }
    expect(await carriedOut).toEqual(outcome);
    expect(told).toEqual(['/sales', ...asked.map(() => `/sent-sales/${sale.id}`)]);
    forget(sale);
  },
);

test('what was read after one question does not come back with the answer to another one', async () => {
  workFor(1);
  const sale = newSent({ path: '/pos-cash/sales', method: 'POST', body: {}, title: 'Mesa 1' });
  const answers: (() => void)[] = [];
  vi.stubGlobal('fetch', async (address: string) => {
    if (!address.includes('sent-sales')) throw new TypeError('Failed to fetch');
    await new Promise<void>(resolve => answers.push(resolve));
    return Response.json({ success: true, data: STORED });
  });
  const carriedOut = carryOut(sale);
  await vi.waitUntil(() => answers.length === 1);
  const asking = askForLost();
  answers[0]?.();
  expect(await carriedOut).toEqual({ stored: STORED });
  forget(sale);
  answers[1]?.();
  await asking;
  expect(allSent()).toEqual([]);
});
