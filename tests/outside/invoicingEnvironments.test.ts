import { afterAll, beforeEach, expect, test } from 'vitest';
import { aBillingService } from '../support/billingService.ts';
import { create, PAYLOAD, prepare } from '../support/invoicing.ts';
import { anOpenShop } from '../support/shop.ts';

const billing = await aBillingService();
afterAll(billing.close);

beforeEach(() => {
  Object.assign(billing, { asked: [], answers: undefined });
  Object.assign(process.env, {
    DIAN_BILLING_API_URL: billing.url,
    DIAN_BILLING_ADMIN_KEY: 'admin-key',
    DIAN_STAND_IN: '',
  });
});

/** A shop that may invoice, with a sale, and ways to make documents of it and to change between tests and reality. */
async function aSaleToInvoice() {
  const { owner, products, sell } = await anOpenShop();
  await prepare(owner);
  const { sale_id } = (await sell(products[0] ?? 0, 1)).body.data.sale;
  return {
    owner,
    goTo: (environment: string) => owner.put('/api/dian/configuration', { environment }),
    document: (more: object = {}) => owner.post(`/api/dian/documents/from-sale/${sale_id}`, more),
    send: (id: number) => owner.post(`/api/dian/documents/${id}/send`),
  };
}

test('a note that is only a test neither takes back a real invoice nor becomes a real one', async () => {
  const { goTo, document, send } = await aSaleToInvoice();
  const tried = (await document()).body.data.dian_document_id;
  await send(tried);
  const noteOnTest = { document_type: 'CREDIT_NOTE', corrected_document_id: tried };
  const { dian_document_id: testNote } = (await document(noteOnTest)).body.data;

  await goTo('PRODUCTION');
  expect((await send(testNote)).status).toBe(409);
  expect((await document(noteOnTest)).status).toBe(409);
  const real = (await document()).body.data.dian_document_id;
  expect((await send(real)).body.data).toMatchObject({ status: 'ACCEPTED', environment: 'PRODUCTION' });

  await goTo('HABILITATION');
  const noteOnReal = { document_type: 'CREDIT_NOTE', corrected_document_id: real };
  expect((await document(noteOnReal)).status).toBe(409);
  await goTo('PRODUCTION');
  expect((await document()).status).toBe(409);
  expect(billing.askedFor('/credit-notes')).toEqual([]);
});

test('what never went out as a test gives its number to a real document', async () => {
  const { owner, goTo, document } = await aSaleToInvoice();
  await document();
  await create(owner);
  await goTo('PRODUCTION');
  await document();
  const payload = { ...PAYLOAD, client: { name: 'Ana', identification_number: '52' } };
  await create(owner, { payload });
  const { data: list } = (await owner.get('/api/dian/documents')).body;
  expect(list).toMatchObject([
    { environment: 'PRODUCTION', full_number: 'SETP990000001' },
    { environment: 'PRODUCTION', full_number: 'SETP990000000' },
    { environment: 'HABILITATION', full_number: null },
  ]);
});

test('nothing goes out before the billing service knows the environment', async () => {
  const { goTo, document, send } = await aSaleToInvoice();
  const { dian_document_id } = (await document()).body.data;
  // The answer to the first one is never read: the server could have ended there.
  const first = Promise.withResolvers<() => void>();
  billing.answers = ({ call }, response) => {
    if (!call.endsWith('/configuration')) return false;
    billing.answers = undefined;
    first.resolve(() => response.end());
    return true;
  };
  const saving = goTo('PRODUCTION');
  const answer = await first.promise;
  billing.asked = [];
  await send(dian_document_id);
  answer();
  await saving;
  const [told, invoice] = billing.asked.filter(({ call }) => /configuration|invoices/.test(call));
  expect([told?.body.environment, invoice?.call]).toEqual(['PRODUCTION', expect.stringMatching(/invoices$/)]);
});

test('an invoice names its company as it is called by now', async () => {
  const { owner, document, send } = await aSaleToInvoice();
  await owner.put(`/api/companies/${owner.user.company_id}`, { name: 'Tienda Nueva' });
  billing.asked = [];
  await send((await document()).body.data.dian_document_id);
  const told = billing.asked.findIndex(({ body }) => body.name === 'Tienda Nueva');
  const sent = billing.asked.findIndex(({ call }) => call.endsWith('/invoices'));
  expect([told >= 0, told < sent]).toEqual([true, true]);
});
