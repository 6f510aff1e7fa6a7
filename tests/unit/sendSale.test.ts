import { afterEach, beforeAll, expect, test, vi } from 'vitest';
import { Refusal, sendSale } from '../../client/pos/sendSale.ts';
import { type SignedInUser, signIn } from '../../client/shell/session/session.ts';
import { openTexts } from '../../client/shell/texts/useTexts.ts';

vi.mock('../../client/shell/start/deployment.ts', () => ({ deployment: { mode: 'web', serverAddress: '' } }));
beforeAll(async () => {
  vi.stubGlobal('document', { documentElement: {} });
  await openTexts('shop');
});
afterEach(() => vi.unstubAllGlobals());

const STORED = { sale_id: 7 };

/** What the server answers when it is asked for the first try: the sale, nothing, or that it knows no such question. */
type Known = typeof STORED | null | 'unknown question' | 'no answer';

const OWN = { request_id: 'once', company_id: 1 };
const sale = (body: object) => ({ path: '/pos-cash/sales', method: 'POST', body }) as const;

test.each<{ status: number; isRepeated: boolean; known: Known; body?: object; outcome: string }>([
  { status: 400, isRepeated: false, known: 'no answer', outcome: 'refused' },
  { status: 403, isRepeated: false, known: null, outcome: 'refused' },
  { status: 403, isRepeated: false, known: STORED, outcome: 'sold' },
  { status: 403, isRepeated: false, known: 'no answer', outcome: 'unclear' },
  { status: 502, isRepeated: false, known: null, outcome: 'unclear' },
  { status: 403, isRepeated: true, known: STORED, outcome: 'sold' },
  { status: 403, isRepeated: true, known: null, outcome: 'refused' },
  { status: 409, isRepeated: true, known: null, outcome: 'refused' },
  { status: 403, isRepeated: true, known: 'no answer', outcome: 'unclear' },
  { status: 403, isRepeated: true, known: 'unknown question', outcome: 'unclear' },
  { status: 400, isRepeated: true, known: 'unknown question', outcome: 'refused' },
  { status: 400, isRepeated: true, known: STORED, outcome: 'sold' },
  // Accounts of earlier versions know no company, and changes of saved sales had no id.
  { status: 403, isRepeated: true, known: STORED, body: { request_id: 'once' }, outcome: 'sold' },
  { status: 403, isRepeated: true, known: 'no answer', body: {}, outcome: 'refused' },
  // The company that is signed in now has never heard of it.
  { status: 403, isRepeated: true, known: null, body: { ...OWN, company_id: 2 }, outcome: 'unclear' },
])(
  'sent again: $isRepeated, answered: $status, known of the first try: $known. The sale is $outcome',
  async ({ status, isRepeated, known, body = OWN, outcome }) => {
    signIn({ user_id: 1, company_id: 1 } as SignedInUser, 'token');
    vi.stubGlobal('fetch', async (address: string) => {
      if (!address.includes('/sent-sales/once')) return Response.json({ message: 'No' }, { status });
      if (known === 'no answer') throw new TypeError('Failed to fetch');
      if (known === 'unknown question') return Response.json({ success: false }, { status: 404 });
      return Response.json({ success: true, data: known });
    });
    const found = await sendSale(sale(body), isRepeated).then(
      () => 'sold',
      error => (error instanceof Refusal ? 'refused' : 'unclear'),
    );
    expect(found).toBe(outcome);
  },
);
