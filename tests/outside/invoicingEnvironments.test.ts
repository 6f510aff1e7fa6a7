/*
 * Runs invoices, credit notes and configuration changes of a shop against a local billing service
 * while the shop moves between the test environment (HABILITATION) and PRODUCTION. A test opens a
 * shop with one sale, creates documents from it, sends them, and then reads the reply statuses or
 * the requests recorded in `billing.asked`. The billing service is shared by the tests, and a
 * handler in `billing.answers` can take over single calls. Where the order of requests matters,
 * `billing.asked` is emptied just before the step under test.
 */
import type { ServerResponse } from 'node:http';
import { afterAll, beforeEach, expect, test } from 'vitest';
import { aBillingService, hangsUp } from '../support/billingService.ts';
import { createDocument, REAL_PAYLOAD, setUpInvoicing } from '../support/invoicing.ts';
import type { Person } from '../support/server.ts';
import { anOpenShop } from '../support/shop.ts';

const billing = await aBillingService();
afterAll(billing.close);

beforeEach(billing.connect);

/** A shop with a sale, and functions to invoice it and to switch between the test and production environments. */
async function aSaleToInvoice() {
  const { owner, products, sell } = await anOpenShop();
  await setUpInvoicing(owner);
  const { sale_id } = (await sell(products[0] ?? 0, 1)).body.data.sale;
  return {
    owner,
    goTo: (environment: string) => owner.put('/api/dian/configuration', { environment }),
    // Each call is about the same sale, so calling it again without `more` asks for a second
    // invoice of that sale.
    document: (more: object = {}) => owner.post(`/api/dian/documents/from-sale/${sale_id}`, more),
    send: (id: number) => owner.post(`/api/dian/documents/${id}/send`),
  };
}

test('a test note neither corrects a real invoice nor becomes a real one', async () => {
  const { goTo, document, send } = await aSaleToInvoice();
  const tried = (await document()).body.data.dian_document_id;
  await send(tried);
  const noteOnTest = { document_type: 'CREDIT_NOTE', corrected_document_id: tried };
  // The note stays unsent, so the change of environment below finds it still pending.
  const { dian_document_id: testNote } = (await document(noteOnTest)).body.data;

  await goTo('PRODUCTION');
  expect((await send(testNote)).status).toBe(409);
  expect((await document(noteOnTest)).status).toBe(409);
  // The sale already has a test invoice, which does not stop it from getting a real one.
  const real = (await document()).body.data.dian_document_id;
  expect((await send(real)).body.data).toMatchObject({ status: 'ACCEPTED', environment: 'PRODUCTION' });

  await goTo('HABILITATION');
  const noteOnReal = { document_type: 'CREDIT_NOTE', corrected_document_id: real };
  expect((await document(noteOnReal)).status).toBe(409);
  await goTo('PRODUCTION');
  // Here 409 has another cause than above: the environment is right, but the sale already has its
  // real invoice.
  expect((await document()).status).toBe(409);
  // The refusals come before any contact with the billing service, so no note has reached it from
  // either environment.
  expect(billing.askedFor('/credit-notes')).toEqual([]);
});

test('an unsent test document frees its number for a real one', async () => {
  const { owner, goTo, document } = await aSaleToInvoice();
  await document();
  await createDocument(owner);
  await goTo('PRODUCTION');
  await document();
  const payload = { ...REAL_PAYLOAD, client: { name: 'Ana', identification_number: '52' } };
  await createDocument(owner, { payload });
  const { data: list } = (await owner.get('/api/dian/documents')).body;
  // Four documents are created but three are listed, because `toMatchObject` also compares the
  // length of arrays. The real ones have consecutive numbers, 990000000 and 990000001, with no gap
  // left by the test documents, and the remaining test document has no number.
  expect(list).toMatchObject([
    { environment: 'PRODUCTION', full_number: 'SETP990000001' },
    { environment: 'PRODUCTION', full_number: 'SETP990000000' },
    { environment: 'HABILITATION', full_number: null },
  ]);
});

test('no document is sent before the billing service has the new environment', async () => {
  const { goTo, document, send } = await aSaleToInvoice();
  const { dian_document_id } = (await document()).body.data;
  // The first configuration request stays unanswered, as if the server had crashed there.
  const first = Promise.withResolvers<() => void>();
  // Returning false leaves a call to the usual answers, and returning true claims it. The handler
  // removes itself at the first configuration request, so a repeated one is answered normally.
  billing.answers = ({ call }, response) => {
    if (!call.endsWith('/configuration')) return false;
    billing.answers = undefined;
    first.resolve(() => response.end());
    return true;
  };
  const saving = goTo('PRODUCTION');
  // Resolves once the configuration request has arrived, so saving is halfway done. Emptying the
  // record before that point could leave this unanswered request in it, and it would pass for the
  // one that `send` has to make.
  const answer = await first.promise;
  billing.asked = [];
  // Finishes while the first request is still open, so sending has to deliver the configuration
  // itself instead of relying on `saving`.
  await send(dian_document_id);
  answer();
  await saving;
  // Takes the first two matching requests in order of arrival. An invoice sent too early would
  // land in `told`, whose environment would then not match.
  const [told, invoice] = billing.asked.filter(({ call }) => /configuration|invoices/.test(call));
  expect([told?.body.environment, invoice?.call]).toEqual(['PRODUCTION', expect.stringMatching(/invoices$/)]);
});

test('the billing service gets a new company name before the next invoice', async () => {
  const { owner, document, send } = await aSaleToInvoice();
  await owner.put(`/api/companies/${owner.user.company_id}`, { name: 'Tienda Nueva' });
  // Requests made while the name was being saved no longer count; the name has to be told again or
  // for the first time from here on.
  billing.asked = [];
  await send((await document()).body.data.dian_document_id);
  const told = billing.asked.findIndex(({ body }) => body.name === 'Tienda Nueva');
  const sent = billing.asked.findIndex(({ call }) => call.endsWith('/invoices'));
  // `findIndex` gives -1 for no match, and -1 would pass as smaller than `sent`. The first check
  // rules that out; a missing invoice fails the second one.
  expect([told >= 0, told < sent]).toEqual([true, true]);
});

const INVOICE = {
  customer: { name: 'Ana', identification_number: '52' },
  invoice_lines: [{ title: 'Pan', quantity: 1, unit_price: 500 }],
};

/** Routes that change the company data which the billing service needs. */
const FORMS = {
  company: (owner: Person, fields: object) => owner.put(`/api/companies/${owner.user.company_id}`, fields),
  setup: (owner: Person, fields: object) => owner.put('/api/dian/configuration', fields),
  connector: (owner: Person, fields: object) => owner.post('/api/company', fields),
};
const PRODUCTION = { environment: 'PRODUCTION' };

// `goes` tells whether invoices may leave while the change is still undelivered: contact data and
// the logo do not hold them back, the name and the environment do. `told` replaces `fields` where
// the billing service receives something else than the form did; the empty one matches any request
// body. `as const` keeps `form` a literal type that can index `FORMS`.
test.each([
  { change: 'logo', form: 'company', fields: { logo_url: 'https://shop.co/logo.png' }, goes: true, told: {} },
  { change: 'telephone', form: 'company', fields: { phone: '604 123' }, goes: true },
  { change: 'telephone', form: 'setup', fields: { phone: '604 123' }, goes: true },
  { change: 'telephone', form: 'connector', fields: { phone: '604 123' }, goes: true },
  { change: 'e-mail', form: 'company', fields: { email: 'nuevo@shop.co' }, goes: true },
  { change: 'name', form: 'company', fields: { name: 'Tienda Nueva' }, goes: false },
  { change: 'environment', form: 'setup', fields: PRODUCTION, goes: false },
  {
    change: 'environment',
    form: 'connector',
    fields: { type_environment_id: '1' },
    goes: false,
    told: PRODUCTION,
  },
] as const)('invoices are sent before a new $change ($form) has arrived: $goes', async given => {
  const { owner, document, send } = await aSaleToInvoice();
  const { dian_document_id } = (await document()).body.data;
  // The refused update leaves the change pending, yet the shop's own request must still succeed
  // with 200. `end()` returns the response, which is truthy and so claims the call.
  billing.answers = ({ call }, response) => call.startsWith('PUT') && response.writeHead(503).end();
  expect((await FORMS[given.form](owner, given.fields)).status).toBe(200);
  // The billing service no longer accepts configuration requests.
  const hanging: ServerResponse[] = [];
  // `push` returns the new length, at least 1, which claims the call while the response stays
  // open.
  billing.answers = ({ call }, response) => call.startsWith('PUT') && hanging.push(response);
  // The readiness check must not count as an update of the configuration.
  await owner.get('/api/invoicing-api/validate-ready');
  // Shortens the timeout when the invoice has to wait for the configuration.
  if (!given.goes) process.env.DIAN_BILLING_TIMEOUT_MS = '100';
  const sendOther = (date: string) => owner.post('/api/invoicing-api/sendInvoice', { ...INVOICE, date });
  const status = given.goes ? 200 : 500;
  expect([(await send(dian_document_id)).status, (await sendOther('2026-03-10')).status]).toEqual([
    status,
    status,
  ]);
  expect(billing.askedFor('/invoices')).toHaveLength(given.goes ? 2 : 0);
  // The other invoices did not wait for the timeout of the configuration request.
  expect(given.goes && hanging.some(({ destroyed }) => destroyed)).toBe(false);

  billing.connect();
  hanging.forEach(hangsUp);
  expect((await sendOther('2026-03-11')).status).toBe(200);
  // Lifts the nested configuration to the top level, so one comparison finds a field in either
  // place. It is polled because the pending change may arrive after the invoice has been answered.
  const told = () => billing.asked.map(({ body }) => ({ ...body, ...body.dian_configuration }));
  await expect
    .poll(told)
    .toContainEqual(expect.objectContaining('told' in given ? given.told : given.fields));
});
