/*
 * Checks when an invoice may be sent again and what happens to its number, its document key and
 * its sale. The rule behind most cases is whether an earlier attempt may have reached the billing
 * service: if so, number and key are kept and the sale stays invoiced, and if not, a refusal frees
 * them. The tests script lost, refused or delayed answers, act through the API, and compare the
 * invoices received by the service with the numbers given to later documents. Creating another
 * document is the usual probe for whether a number is free. Later tests cover credit notes,
 * cancelled sales, numbering per prefix and payment codes.
 */
import type { ServerResponse } from 'node:http';
import { afterAll, beforeEach, expect, test } from 'vitest';
import { Company } from '../../server/model/access/company.ts';
import { DianDocument } from '../../server/model/invoicing/dianDocument.ts';
import { PaymentMethod } from '../../server/model/sales/paymentMethod.ts';
import { formatBusinessDateTime } from '../../server/utils/businessTime.ts';
import { aBillingService, hangsUp, says } from '../support/billingService.ts';
import { freePort } from '../support/freePort.ts';
import { aSaleToInvoice, createDocument, setUpInvoicing } from '../support/invoicing.ts';
import { anOwner, type Person } from '../support/server.ts';

const billing = await aBillingService();
afterAll(billing.close);
beforeEach(billing.connect);

const { answering } = billing;
const refuses = says(422, { message: 'El NIT no existe.' });

async function anIssuer() {
  const owner = await anOwner();
  await setUpInvoicing(owner);
  return owner;
}

const sendDocument = (owner: Person, id: number) => owner.post(`/api/dian/documents/${id}/send`);
/**
 * Contains every attempt that reached the service, even one whose answer was lost, so its length
 * counts the attempts.
 */
const sentInvoices = () =>
  billing.askedFor('/invoices').map(({ documentKey, body }) => ({ documentKey, body }));

// None of these replies tells what became of the invoice, not even the web page with status 200 or
// the status ERROR. All of them must therefore lead to a second attempt.
test.each([
  { service: 'does not know it', state: says(404) },
  { service: 'has no route for its status', state: says(405) },
  { service: 'refuses the status request', state: says(403) },
  { service: 'returns a web page', state: says(200, '<html>') },
  { service: 'returns no status', state: says(200, { success: false, message: 'Not found' }) },
  { service: 'reports an error', state: says(200, { data: { status: 'ERROR' } }) },
])('an unanswered invoice is sent again unchanged when the billing service $service', async ({ state }) => {
  const owner = await anIssuer();
  const { dian_document_id } = (await createDocument(owner)).body.data;
  answering({ invoice: hangsUp, state });
  expect((await sendDocument(owner, dian_document_id)).status).toBe(500);
  const { data: list } = (await owner.get('/api/dian/documents')).body;
  expect(list).toMatchObject([
    { status: 'ERROR', validation_errors: [expect.stringContaining('respondió')] },
  ]);
  answering({ state });
  // Two simultaneous requests must produce a single retry. Both report ACCEPTED, yet the service
  // receives two invoices in total: the unanswered one and its exact repetition.
  const both = await Promise.all([
    sendDocument(owner, dian_document_id),
    sendDocument(owner, dian_document_id),
  ]);
  for (const { body } of both) expect(body.data).toMatchObject({ status: 'ACCEPTED' });
  const [first, second, ...others] = sentInvoices();
  expect(second).toEqual(first);
  expect(others).toEqual([]);
});

test('an invoice that failed at the billing service can be sent again under its number', async () => {
  const owner = await anIssuer();
  const { dian_document_id } = (await createDocument(owner)).body.data;
  const failed = { data: { status: 'ERROR', errors: ['La DIAN no responde'] } };
  // Here the service does answer, but reports a failure both for the invoice and for its state.
  // That is not a refusal, so the document keeps its number for the next attempt.
  answering({ invoice: says(200, failed), state: says(200, failed) });
  expect((await sendDocument(owner, dian_document_id)).body.data).toMatchObject({ status: 'ERROR' });
  billing.answers = undefined;
  expect((await sendDocument(owner, dian_document_id)).body.data).toMatchObject({
    status: 'ACCEPTED',
    full_number: 'SETP990000000',
  });
});

test.each([
  { trouble: 'whose server ended while it was sent', left: { status: 'SENDING', is_submitted: true } },
  { trouble: 'that an earlier version did not find', left: { status: 'READY', is_submitted: false } },
])('an invoice $trouble is sent again under its number', async ({ left }) => {
  const owner = await anIssuer();
  const { dian_document_id } = (await createDocument(owner)).body.data;
  // Writes the interrupted state straight into the database. `sent_at` is set in both rows, even
  // in the one where the document is READY and not marked as submitted.
  await DianDocument.update({ ...left, sent_at: formatBusinessDateTime() }, { dian_document_id });
  // The next document gets the following number, which proves that the first one is still
  // reserved.
  expect((await createDocument(owner)).body.data.full_number).toBe('SETP990000001');
  expect((await sendDocument(owner, dian_document_id)).body.data).toMatchObject({
    status: 'ACCEPTED',
    full_number: 'SETP990000000',
  });
});

test('an invoice that is accepted while its retry is prepared is not sent again', async () => {
  const owner = await anIssuer();
  const { dian_document_id } = (await createDocument(owner)).body.data;
  answering({ invoice: hangsUp });
  await sendDocument(owner, dian_document_id);
  // Clearing `dian_told` makes the server send the configuration again before the invoice. That
  // call opens the gap in which the test changes the document.
  await Company.update({ dian_told: null }, { company_id: owner.user.company_id });
  // The status request finds nothing, so the server starts to prepare a retry. The configuration
  // call then marks the document as ACCEPTED before it is answered, and calls for which the
  // function returns undefined are left to the default behaviour.
  billing.answers = ({ call }, response) => {
    if (call.includes('/documents/')) return says(404)(response);
    if (!call.endsWith('/configuration')) return undefined;
    return DianDocument.update({ status: 'ACCEPTED' }, { dian_document_id }).then(() => response.end());
  };
  // The server has to look at the document again after its preparations. Going by the status read
  // at the start would send an accepted invoice twice.
  expect((await sendDocument(owner, dian_document_id)).status).toBe(409);
  expect(sentInvoices()).toHaveLength(1);
  expect((await sendDocument(owner, dian_document_id)).body.data.status).toBe('ACCEPTED');
});

// A refusal with status 422 is passed on with that status, while a rejection inside a 200 answer
// gives the user a 200 as well. The effect on the document is the same.
test.each([
  { answer: 'with its status', refusal: refuses, status: 422 },
  { answer: 'in its answer', refusal: says(200, { data: { status: 'REJECTED' } }), status: 200 },
])('a second try that is refused $answer frees neither number nor sale', async ({ refusal, status }) => {
  const { owner, sale_id, invoiceNextClient } = await aSaleToInvoice();
  const { dian_document_id } = (await invoiceNextClient()).body.data;
  answering({ invoice: hangsUp, state: says(404) });
  await sendDocument(owner, dian_document_id);
  answering({ invoice: refusal, state: says(404) });
  const refused = await sendDocument(owner, dian_document_id);
  expect(refused.status).toBe(status);
  // The refusal may only mean that the first attempt arrived, so the user is told which number to
  // look up.
  const whatToLookUp = /El primer envío pudo llegar: busca SETP990000000/;
  if (status === 422) expect(refused.body.message).toMatch(whatToLookUp);
  const [listed] = (await owner.get('/api/dian/documents')).body.data;
  expect(listed.status).toBe('REJECTED');
  expect(JSON.stringify(listed.validation_errors)).toMatch(whatToLookUp);
  // The sale still counts as invoiced, since a second invoice could charge the client twice.
  expect((await owner.post(`/api/dian/documents/from-sale/${sale_id}`, {})).status).toBe(409);

  billing.answers = undefined;
  const next = (await createDocument(owner)).body.data;
  // The new document has number 990000001, so 990000000 was not given away by the refusal.
  expect((await sendDocument(owner, next.dian_document_id)).body.data).toMatchObject({
    status: 'ACCEPTED',
    full_number: 'SETP990000001',
  });
  await sendDocument(owner, dian_document_id);
  // Returning an empty array from `flatMap` leaves out the invoice with the other number. Three
  // attempts remain, and the set shows that they share one document key.
  const keys = sentInvoices().flatMap(({ documentKey, body }) =>
    body.number === 990000000 ? documentKey : [],
  );
  expect([keys.length, new Set(keys).size]).toEqual([3, 1]);
});

test('a late status response about a refused attempt does not free the number of the next attempt', async () => {
  const owner = await anIssuer();
  const { dian_document_id } = (await createDocument(owner)).body.data;
  const rejected = says(200, { data: { status: 'REJECTED' } });
  const held: (() => unknown)[] = [];
  // Keeps the response open and stores a function that sends the answer later. This lets the test
  // choose the order in which answers arrive.
  const holding = (answer: typeof hangsUp) => (response: ServerResponse) => held.push(() => answer(response));
  const status = () => owner.post(`/api/dian/documents/${dian_document_id}/status`);
  answering({ invoice: says(200, { data: { status: 'PENDING' } }), state: holding(rejected) });
  await sendDocument(owner, dian_document_id);
  const late = status();
  // Waits until the first status request has reached the service. Otherwise the replies could be
  // exchanged too early and the request would get the immediate one.
  await expect.poll(() => held.length).toBe(1);
  answering({ invoice: holding(says(200, { data: { status: 'ACCEPTED' } })), state: rejected });
  // This second status request is answered at once, and its rejection ends the first attempt, so
  // the document can be sent anew.
  await status();
  const sending = sendDocument(owner, dian_document_id);
  await expect.poll(() => held.length).toBe(2);
  // The old rejection arrives while the new attempt is still open. It belongs to the previous
  // attempt, so applying it would free a number that is in use.
  held[0]?.();
  await late;
  held[1]?.();
  expect((await sending).body.data).toMatchObject({ status: 'ACCEPTED', full_number: 'SETP990000000' });
  billing.answers = undefined;
  // If the late answer had freed the number, this document would get 990000000 a second time.
  expect((await createDocument(owner)).body.data.full_number).toBe('SETP990000001');
});

test('an invoice without a number keeps its document key when it is sent again after an error', async () => {
  const owner = await anIssuer();
  const invoice = {
    customer: { name: 'Ana', identification_number: '52' },
    invoice_lines: [{ title: 'Pan', quantity: 1, unit_price: 500 }],
  };
  // Sends the invoice content directly, with no document id and no number, so only the content
  // itself links a repetition to the earlier attempt.
  const sendIt = () => owner.post('/api/invoicing-api/sendInvoice', invoice);
  answering({ invoice: says(200, { data: { status: 'ERROR' } }) });
  expect((await sendIt()).body.data.data.status).toBe('ERROR');
  answering({ invoice: refuses, state: says(404) });
  // As there is no number to search for, the message gives the document key of 36 characters
  // instead.
  expect((await sendIt()).body.message).toMatch(/El primer envío pudo llegar: busca [\da-f-]{36}/);
  billing.answers = undefined;
  expect((await sendIt()).body.data.data.status).toBe('ACCEPTED');
  // The failed, the refused and the accepted attempt all used the same key.
  expect(new Set(sentInvoices().map(({ documentKey }) => documentKey)).size).toBe(1);
  // After acceptance the same content counts as a new sale and gets a key of its own. Keeping the
  // old key would make a genuine second purchase look like a repetition.
  await sendIt();
  expect(new Set(sentInvoices().map(({ documentKey }) => documentKey)).size).toBe(2);
});

test('an attempt that never reached the billing service does not count: a refusal after it frees the number', async () => {
  const owner = await anIssuer();
  const { dian_document_id } = (await createDocument(owner)).body.data;
  // Nothing listens on the free port, so the connection fails before any data is delivered. This
  // differs from `hangsUp`, where the service has received the invoice.
  process.env.DIAN_BILLING_API_URL = `http://127.0.0.1:${await freePort()}`;
  expect((await sendDocument(owner, dian_document_id)).status).toBe(500);
  process.env.DIAN_BILLING_API_URL = billing.url;
  answering({ invoice: refuses });
  // The message is exactly the refusal, without the hint to look up a first attempt, because no
  // earlier attempt can have arrived.
  expect((await sendDocument(owner, dian_document_id)).body.message).toBe('El NIT no existe.');
  expect((await createDocument(owner)).body.data.full_number).toBe('SETP990000000');
});

// `clients` lists the identification numbers on the invoices that the service received, in order.
// `invoiceNextClient` uses client 1 and then client 2, so ["2"] means that the first invoice never
// left the server. The rows without `number` expect no new document.
test.each([
  { first: 'was never sent', status: 201, number: 'SETP990000000', clients: ['2'] },
  { first: 'was refused', invoice: refuses, status: 201, number: 'SETP990000000', clients: ['1', '2'] },
  { first: 'may have arrived', invoice: hangsUp, status: 409, clients: ['1'] },
  {
    first: 'was accepted',
    invoice: says(200, { data: { status: 'ACCEPTED' } }),
    status: 409,
    clients: ['1'],
  },
])(
  'when the invoice of a sale $first, invoicing the sale again answers $status',
  async ({ invoice, status, number, clients }) => {
    const { owner, invoiceNextClient } = await aSaleToInvoice();
    const { dian_document_id } = (await invoiceNextClient()).body.data;
    answering({ invoice });
    if (invoice) await sendDocument(owner, dian_document_id);
    billing.answers = undefined;
    const anew = await invoiceNextClient();
    expect([anew.status, anew.body.data?.full_number]).toEqual([status, number]);
    // A new invoice takes the place of the unsent or refused one, so the list still has one entry.
    expect((await owner.get('/api/dian/documents')).body.data).toHaveLength(1);
    if (status === 201) await sendDocument(owner, anew.body.data.dian_document_id);
    expect(sentInvoices().map(({ body }) => body.client.identification_number)).toEqual(clients);
  },
);

test('simultaneous requests to invoice a sale create one invoice', async () => {
  const { owner, invoiceNextClient } = await aSaleToInvoice();
  // Without protection each request could find the sale not yet invoiced and create its own
  // document. The answers to the surplus requests are not checked, only that a single invoice
  // exists.
  await Promise.all([invoiceNextClient(), invoiceNextClient(), invoiceNextClient()]);
  const { data: list } = (await owner.get('/api/dian/documents')).body;
  expect(list).toMatchObject([{ full_number: 'SETP990000000' }]);
});

test('a sale can be invoiced again after credit notes over its total, and cancelling it names the invoice to credit', async () => {
  const { owner, sale_id, invoiceNextClient } = await aSaleToInvoice();
  const { dian_document_id } = (await invoiceNextClient()).body.data;
  await sendDocument(owner, dian_document_id);
  const credit = async (payload: object) => {
    const note = { document_type: 'CREDIT_NOTE', corrected_document_id: dian_document_id, payload };
    const { data } = (await createDocument(owner, note)).body;
    expect((await sendDocument(owner, data.dian_document_id)).body.data).toMatchObject({
      status: 'ACCEPTED',
    });
  };
  const client = { name: 'Cliente 1', identification_number: '1' };
  // The invoice is for 1000, so a credit of 400 leaves 600 in force and the sale cannot be
  // invoiced again yet. The second credit of 600 brings the sum to 1000 and clears the way.
  await credit({ client, items: [{ name: 'Arroz', quantity: 1, unit_price: 400 }] });
  expect((await invoiceNextClient()).status).toBe(409);
  await credit({ client, items: [{ name: 'Arroz', quantity: 1, unit_price: 600 }] });
  const anew = (await invoiceNextClient()).body.data;
  // Credit notes take numbers from the same range: the invoice has 990000000, the two notes
  // 990000001 and 990000002, and the new invoice the one after them.
  expect(anew.full_number).toBe('SETP990000003');
  expect((await sendDocument(owner, anew.dian_document_id)).body.data).toMatchObject({ status: 'ACCEPTED' });
  const cancelled = await owner.post(`/api/pos-sales/${sale_id}/cancel`);
  // The invoice named is the new one, as the first is already fully credited.
  expect(cancelled.body.data).toMatchObject({ status: 'CANCELLED', invoice_to_credit: 'SETP990000003' });
});

test('after a change of the sale, the credit note has the invoiced lines and the new invoice the present ones', async () => {
  const { owner, sale_id, products, invoiceNextClient } = await aSaleToInvoice();
  const { dian_document_id } = (await invoiceNextClient()).body.data;
  await sendDocument(owner, dian_document_id);
  const saleItems = [{ product_id: products[0], quantity: 3, unit_price: 1000 }];
  const changed = await owner.put(`/api/pos-sales/${sale_id}`, { saleItems, discount: 0, tax: 0 });
  expect(changed.status).toBe(200);
  const note = { document_type: 'CREDIT_NOTE', corrected_document_id: dian_document_id };
  // The note is requested from the sale, which now has three units, but it has to reverse what was
  // invoiced: one unit for client 1.
  const credit = (await owner.post(`/api/dian/documents/from-sale/${sale_id}`, note)).body.data;
  await sendDocument(owner, credit.dian_document_id);
  await sendDocument(owner, (await invoiceNextClient()).body.data.dian_document_id);
  // The fallback turns a missing credit note into a failed comparison rather than an error while
  // destructuring.
  const [{ body: credited } = { body: {} }] = billing.askedFor('/credit-notes');
  expect(credited).toMatchObject({ client: { name: 'Cliente 1' }, items: [{ quantity: 1 }] });
  expect(sentInvoices()[1]?.body).toMatchObject({ client: { name: 'Cliente 2' }, items: [{ quantity: 3 }] });
});

test('the number of an unsent invoice is free again when its sale was cancelled', async () => {
  const { owner, sale_id, invoiceNextClient } = await aSaleToInvoice();
  const { dian_document_id } = (await invoiceNextClient()).body.data;
  // While the sale stands, its unsent invoice keeps number 990000000, so this document gets the
  // next one.
  expect((await createDocument(owner)).body.data.full_number).toBe('SETP990000001');
  const { data } = (await owner.post(`/api/pos-sales/${sale_id}/cancel`)).body;
  expect(data).not.toHaveProperty('invoice_to_credit');
  // The cancelled sale gave up its number and this document takes it. Both numbers are now in use,
  // which is why the revived invoice ends up with 990000002.
  expect((await createDocument(owner)).body.data.full_number).toBe('SETP990000000');
  // After the sale is completed again, its invoice gets another number.
  await owner.put(`/api/pos-sales/${sale_id}`, { status: 'COMPLETED' });
  expect((await sendDocument(owner, dian_document_id)).body.data).toMatchObject({
    status: 'ACCEPTED',
    full_number: 'SETP990000002',
  });
});

test('an invoice that may have arrived is not sent again for a cancelled sale', async () => {
  const { owner, sale_id, invoiceNextClient } = await aSaleToInvoice();
  const { dian_document_id } = (await invoiceNextClient()).body.data;
  answering({ invoice: hangsUp });
  await sendDocument(owner, dian_document_id);
  await owner.post(`/api/pos-sales/${sale_id}/cancel`);
  // The service does not find the invoice, but that does not prove that it never arrived, so the
  // document remains as it is.
  answering({ state: says(404) });
  const asked = await owner.post(`/api/dian/documents/${dian_document_id}/status`);
  expect(asked.body.message).toBe('El servicio de facturación no encuentra el documento.');
  billing.answers = undefined;
  // Asking again is allowed, sending again is not: a retry would invoice goods of a sale that no
  // longer stands.
  expect((await sendDocument(owner, dian_document_id)).body.message).toBe('La venta está anulada.');
  expect(sentInvoices()).toHaveLength(1);
});

test('saving a configuration that was read before a refusal does not skip a number', async () => {
  const owner = await anIssuer();
  const { dian_document_id } = (await createDocument(owner)).body.data;
  // The form is read while number 990000000 is in use, so it carries a last number that the
  // refusal below takes back. Saving the form must not restore it, or the next document would get
  // 990000001.
  const { data: form } = (await owner.get('/api/dian/configuration')).body;
  answering({ invoice: refuses });
  await sendDocument(owner, dian_document_id);
  await owner.put('/api/dian/configuration', form);
  expect((await createDocument(owner)).body.data.full_number).toBe('SETP990000000');
});

test('each prefix keeps its last number', async () => {
  const owner = await anIssuer();
  // Reads the configuration before each change, so the request also carries the values of the
  // prefix that was active until then.
  const save = async (changes: object) => {
    const { data: form } = (await owner.get('/api/dian/configuration')).body;
    await owner.put('/api/dian/configuration', { ...form, ...changes });
  };
  const nextNumber = async () => (await createDocument(owner)).body.data.full_number;
  await save({ numbering_prefix: 'FE', numbering_from: 1, numbering_to: 500 });
  expect(await nextNumber()).toBe('FE1');
  // An explicitly entered last number counts: after 120 the next document is FE121.
  await save({ last_number: 120 });
  expect(await nextNumber()).toBe('FE121');
  // Switches the prefix through another route, and TX starts at its own first number.
  await owner.post('/api/resolution', { prefix: 'TX', from: 1, to: 500, resolution: '1' });
  expect(await nextNumber()).toBe('TX1');
  // The form now holds the values of TX, but FE has to continue from its own last number, 121, and
  // give FE122.
  await save({ numbering_prefix: 'FE' });
  expect(await nextNumber()).toBe('FE122');
});

interface Paid {
  paid: string;
  /** Undefined for a sale on credit. */
  method?: { type: 'CASH' | 'CARD' | 'UPI'; name: string };
  /**
   * True for a sale on credit that is paid after its invoice was created but before it is sent.
   */
  isSettled?: boolean;
  form: string;
  means: string;
}

// Both card rows have type CARD, so only the name "Débito" leads to code 49 instead of 48. A sale
// on credit has form 2, and every paid one has form 1.
test.each([
  { paid: 'in cash', method: { type: 'CASH', name: 'Efectivo' }, form: '1', means: '10' },
  { paid: 'by card', method: { type: 'CARD', name: 'Tarjeta' }, form: '1', means: '48' },
  { paid: 'by debit card', method: { type: 'CARD', name: 'Débito' }, form: '1', means: '49' },
  { paid: 'by transfer', method: { type: 'UPI', name: 'Celular' }, form: '1', means: '47' },
  { paid: 'later', form: '2', means: '1' },
  { paid: 'before its invoice is sent', isSettled: true, form: '1', means: '10' },
] as Paid[])('the invoice of a sale that is paid $paid has the matching payment codes', async given => {
  const { method, isSettled, form, means } = given;
  const { owner, card, cash, client_id, products, sell } = await aSaleToInvoice();
  // Gives the card method of the shop the type and name of the row, so one method serves for cash,
  // cards and transfers.
  if (method) await PaymentMethod.update(method, { payment_method_id: card });
  const credit = { payment_status: 'PENDING', payment_method_id: undefined, client_id };
  const more = method ? { payment_method_id: card } : credit;
  const { sale_id } = (await sell(products[0] ?? 0, 1, more)).body.data.sale;
  const { dian_document_id } = (await owner.post(`/api/dian/documents/from-sale/${sale_id}`, {})).body.data;
  // The document was created as unpaid, which would give the codes 2 and 1. The settlement in cash
  // changes them to 1 and 10, so the codes must reflect the payment at the time of sending.
  if (isSettled) {
    const payments = [{ payment_method_id: cash, amount: 1000 }];
    expect((await owner.post(`/api/pos-cash/sales/${sale_id}/settle`, { payments })).status).toBe(200);
  }
  await sendDocument(owner, dian_document_id);
  expect(sentInvoices()[0]?.body).toMatchObject({ payment_form_code: form, payment_means_code: means });
});
