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

const refused = (status: number) => ({ refusal: { message: 'No', status, data: undefined } });

test.each<{ sent: Reply; asked: Reply[]; outcome: object }>([
  { sent: STORED, asked: [], outcome: { stored: STORED } },
  { sent: 400, asked: [null], outcome: refused(400) },
  // A browser may have sent it twice by itself, and only the second one was turned away. A server that stops has no
  // answer left, and a proxy knows nothing.
  ...[400, 403, 404, 413, 500].map(sent => ({ sent, asked: [STORED], outcome: { stored: STORED } })),
  { sent: 'lost', asked: [STORED], outcome: { stored: STORED } },
  { sent: 'lost', asked: [null], outcome: { refusal: undefined } },
  { sent: 502, asked: ['lost', 503, 404, STORED], outcome: { stored: STORED } },
  { sent: 502, asked: ['lost', 503, 404, null], outcome: refused(502) },
])(
  'a request answered $sent, and $asked when it was asked for, comes to $outcome',
  async ({ sent, asked, outcome }) => {
    workFor(1);
    const sale = newSent({ path: '/pos-cash/sales', method: 'POST', body: {}, title: 'Mesa 1' });
    const replies = [sent, ...asked];
    const last = replies.at(-1);
    const told: string[] = [];
    vi.stubGlobal('fetch', async (address: string) => {
      told.push(address.replace('/api/pos-cash', ''));
      const reply = replies.length > 0 ? replies.shift() : last;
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
    expect([...new Set(told)]).toEqual(['/sales', `/sent-sales/${sale.id}`].slice(0, asked.length + 1));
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
