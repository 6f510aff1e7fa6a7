/*
 * Runs invoices through the HTTP API against a billing service controlled by the tests and checks
 * which status, number, errors and ZipKey the server stores for each kind of answer. A test sets
 * up an owner, scripts the replies, creates and sends documents, and then reads the list back.
 * `answering` scripts the reply to an invoice and to a request for its state separately, while
 * `billing.answers` holds a function that decides call by call. Clearing that function brings back
 * the default behaviour, in which a sent invoice is accepted. The service object is shared by all
 * tests here, so they rely on `connect` running before each one.
 */
import { afterAll, beforeEach, expect, test } from 'vitest';
import { migrateRecords } from '../../server/migrations/index.ts';
import { DianDocument } from '../../server/model/invoicing/dianDocument.ts';
import { aBillingService, hangsUp, says } from '../support/billingService.ts';
import { createDocument, SETUP, setUpInvoicing, uploadCertificate } from '../support/invoicing.ts';
import { anOwner } from '../support/server.ts';

const billing = await aBillingService();
afterAll(billing.close);
beforeEach(billing.connect);
const { answering } = billing;

/**
 * Names only the two fields that the ZipKey table test reads when it turns the list into a map
 * from id to status.
 */
interface Listed {
  dian_document_id: number;
  status: string;
}

/** An owner set up for electronic invoices, with functions to create, send and list documents. */
async function anIssuer() {
  const owner = await anOwner();
  await setUpInvoicing(owner);
  return {
    owner,
    // Creating and sending are separate requests. The document already has its number after this
    // one, so a test can still script replies or edit the record before anything is sent.
    make: async (): Promise<number> => (await createDocument(owner)).body.data.dian_document_id,
    send: (id: number) => owner.post(`/api/dian/documents/${id}/send`),
    list: async () => (await owner.get('/api/dian/documents')).body.data,
    // Without `document_id` the server has to find the document by the key alone.
    validate: (zip_key: string, document_id?: number) =>
      owner.post('/api/dian/zipkey/status', { zip_key, document_id }),
  };
}

/**
 * Keeps just the document key and the body of each attempt, so that two attempts can be compared
 * with `toEqual` and the length of the result counts the attempts.
 */
const sentInvoices = () =>
  billing.askedFor('/invoices').map(({ documentKey, body }) => ({ documentKey, body }));

// All three refusals arrive with HTTP status 200, so the server has to recognise them by `success:
// false` in the body. The reason may be in `message` or in `data.errors`, and a `status` of 422
// inside the body must not be mistaken for a document status.
test.each([
  { answer: { success: false, message: 'El NIT no existe.' } },
  { answer: { success: false, data: { errors: ['El NIT no existe.'] } } },
  { answer: { success: false, status: 422, message: 'El NIT no existe.' } },
])('$answer refuses the invoice and frees its number', async ({ answer }) => {
  const { owner, make, send, list } = await anIssuer();
  answering({ invoice: says(200, answer) });
  const refused = await send(await make());
  expect([refused.status, refused.body.success]).toEqual([422, false]);
  expect(await list()).toMatchObject([{ status: 'REJECTED', full_number: null }]);
  expect(JSON.stringify(await list())).toContain('El NIT no existe.');
  // The refused document gave up its number, so the next one gets the first number of the range
  // again and no gap remains.
  expect((await createDocument(owner)).body.data.full_number).toBe('SETP990000000');
});

// None of these answers names a document status: a bare `success`, a `uuid` without status, a
// numeric 200 and an object do not count as one. Each is paired with a status request that does
// not settle the matter either.
test.each([
  { answer: { success: true }, asking: 'finds nothing', state: says(404) },
  { answer: { success: true, message: 'Recibido' }, asking: 'always fails', state: says(500) },
  {
    answer: { data: { uuid: 'CUFE-1', dian_track_id: 'zip-7' } },
    asking: 'is never answered',
    state: hangsUp,
  },
  { answer: { data: { status: 200 } }, asking: 'says the same', state: says(200, { data: { status: 200 } }) },
  { answer: { data: { status: { code: 'ok' } } }, asking: 'is refused', state: says(401) },
])('after $answer the same invoice is sent again if its status request $asking', async given => {
  const { make, send, list } = await anIssuer();
  const id = await make();
  answering({ invoice: says(200, given.answer), state: given.state });
  await send(id);
  // The number stays with the document, unlike after a refusal, because the invoice may have
  // arrived.
  expect(await list()).toMatchObject([{ status: 'ERROR', full_number: 'SETP990000000' }]);
  // Only the reply about the state is scripted now. The status request still reveals nothing, so
  // acceptance can only come from sending the invoice again.
  answering({ state: given.state });
  expect((await send(id)).body.data).toMatchObject({ status: 'ACCEPTED', full_number: 'SETP990000000' });
  // Exactly two attempts are allowed, and the second must repeat the document key and the body of
  // the first. A third attempt would show up in `others`.
  const [first, second, ...others] = sentInvoices();
  expect([second, others]).toEqual([first, []]);
});

test.each([
  { answer: { message: 'El certificado está vencido.' } },
  { answer: { success: true, data: { message: 'El certificado está vencido.' } } },
  { answer: 'El certificado está vencido.' },
])('the user sees the reason when the billing service answers $answer', async ({ answer }) => {
  const { owner, make, send, list, validate } = await anIssuer();
  const id = await make();
  // The pattern covers the three calls used below: sending an invoice, asking for a document and
  // asking for a ZipKey. For other calls the function returns false and sends no reply itself.
  billing.answers = ({ call }, response) =>
    /invoices$|documents|zipkeys/.test(call) && says(200, answer)(response);
  await send(id);
  const explained = ['El certificado está vencido.'];
  expect(await list()).toMatchObject([{ status: 'ERROR', validation_errors: explained }]);
  const asked = [await owner.post(`/api/dian/documents/${id}/status`), await validate('zip-1', id)];
  // Both lookups must pass the reason on with status 502, whether the document is asked for by its
  // id or by ZipKey.
  expect(asked.map(({ status, body }) => [status, body.message])).toEqual(
    asked.map(() => [502, ...explained]),
  );
  billing.answers = undefined;
  // The unclear answers leave the document in a state from which it can still be sent and
  // accepted.
  expect((await send(id)).body.data.status).toBe('ACCEPTED');
});

// Once the answer has a document status, a `message` such as "Documento recibido" is not an error.
// For a rejection the errors come from `errors` or `status_description`, and a rejection that
// gives neither leaves an empty list.
test.each([
  { answer: { success: true, data: { status: 'PENDING' } }, errors: [] },
  { answer: { message: 'Documento recibido', data: { status: 'PENDING' } }, errors: [] },
  { answer: { success: true, data: { status: 'REJECTED' } }, errors: [] },
  {
    answer: { success: true, data: { status: 'REJECTED', status_description: 'FAK24' } },
    errors: ['FAK24'],
  },
  {
    answer: { success: false, errors: [{ message: 'El NIT no existe.' }], data: { status: 'REJECTED' } },
    errors: [{ message: 'El NIT no existe.' }],
  },
  { answer: { message: 'Procesado', data: { status: 'ACCEPTED' } }, errors: [] },
])('of $answer only $errors are errors', async ({ answer, errors }) => {
  const { make, send, list } = await anIssuer();
  answering({ invoice: says(200, answer) });
  await send(await make());
  expect(await list()).toMatchObject([{ status: answer.data.status, validation_errors: errors }]);
});

test('an invoice that the billing service has accepted for processing is not sent again, even if its status request fails', async () => {
  const { make, send } = await anIssuer();
  const id = await make();
  answering({ invoice: says(200, { data: { status: 'PENDING' } }), state: says(500) });
  await send(id);
  // PENDING was already confirmed by the first answer, so a failing status request must not turn
  // it into a reason to send again.
  expect((await send(id)).body.data.status).toBe('PENDING');
  expect(sentInvoices()).toHaveLength(1);
});

test('an invoice that an earlier version marked as sent without confirmation can be sent again', async () => {
  const { make, send, list } = await anIssuer();
  // The elements are awaited in order, so `told` gets number 990000000 and `untold` gets
  // 990000001.
  const [told, untold] = [await make(), await make()];
  answering({ invoice: says(200, { data: { status: 'SENT' } }), state: says(404) });
  for (const id of [told, untold]) await send(id);
  // Replaces the stored answer by one that names no status. The record still says SENT, but
  // nothing in it confirms that.
  await DianDocument.update({ dian_response: { success: true } }, { dian_document_id: untold });
  await migrateRecords(new Set(['companies.dian_told']));
  // The list starts with the newest document, so the migration changed `untold` to ERROR and left
  // `told` as SENT.
  expect(await list()).toMatchObject([{ status: 'ERROR' }, { status: 'SENT' }]);
  for (const id of [told, untold]) await send(id);
  // The confirmed invoice appears once and the unconfirmed one twice, under the same number.
  expect(sentInvoices().map(({ body }) => body.number)).toEqual([990000000, 990000001, 990000001]);
});

const pending = (dian_track_id?: string) => says(200, { data: { status: 'PENDING', dian_track_id } });
const validationOf = (is_valid: unknown) => ({ data: { is_valid, status_description: 'Dicho por la DIAN' } });

// A true `is_valid`, even as the text "True", is enough although the document state cannot be
// found. With false, the state of the document decides, and without a state the invoice stays
// PENDING.
test.each([
  { says: true, state: undefined, status: 'ACCEPTED' },
  { says: 'True', state: undefined, status: 'ACCEPTED' },
  { says: false, state: 'REJECTED', status: 'REJECTED' },
  { says: false, state: 'ACCEPTED', status: 'ACCEPTED' },
  // `false` can also mean that the validation is not finished.
  { says: false, state: 'PENDING', status: 'PENDING' },
  { says: false, state: undefined, status: 'PENDING' },
])('ZipKey validation $says and document state $state make an invoice $status', async given => {
  const { make, send, list, validate } = await anIssuer();
  answering({ invoice: pending('zip-a') });
  await send(await make());
  // ZipKey calls get the validation result. Other calls get the document state, or a 404 if the
  // row has none.
  billing.answers = ({ call }, response) =>
    call.includes('/zipkeys/')
      ? says(200, validationOf(given.says))(response)
      : says(given.state ? 200 : 404, { data: { status: given.state } })(response);
  const { document, response } = (await validate('zip-a')).body.data;
  expect([document.status, response.status_description]).toEqual([given.status, 'Dicho por la DIAN']);
  expect(await list()).toMatchObject([{ status: given.status }]);
});

// `accepted`, `named` and `settled` are positions in `keys`, and the key looked up is always
// "zip-a". Among documents with the same key, one that is already accepted is passed over. A
// document that stores the key wins over a named one that does not. Only if no document has the
// key does the named one without a key receive the result, as in the last row.
test.each([
  {
    lookup: 'the key of an earlier accepted one',
    keys: ['zip-a', 'zip-a'],
    accepted: 0,
    settled: 1,
  },
  {
    lookup: 'the key of a later accepted one',
    keys: ['zip-a', 'zip-a'],
    accepted: 1,
    settled: 0,
  },
  { lookup: 'the key and its document', keys: ['zip-a', 'zip-a'], named: 0, settled: 0 },
  { lookup: 'the key and another document', keys: ['zip-a', 'zip-b'], named: 1, settled: 0 },
  { lookup: 'the key and a document without one', keys: ['zip-a', undefined], named: 1, settled: 0 },
  { lookup: 'a new key and a document without one', keys: ['zip-b', undefined], named: 1, settled: 1 },
])('a ZipKey updates the right document when looked up by $lookup', async given => {
  const { make, send, list, validate } = await anIssuer();
  const ids: number[] = [];
  for (const key of given.keys) {
    answering({ invoice: pending(key) });
    ids.push(await make());
    await send(ids.at(-1) ?? 0);
  }
  const idAt = (index: number | undefined) => (index === undefined ? undefined : ids[index]);
  // Compares with undefined because position 0 is a valid value.
  if (given.accepted !== undefined)
    await DianDocument.update({ status: 'ACCEPTED' }, { dian_document_id: idAt(given.accepted) });
  billing.answers = undefined;
  const { document } = (await validate('zip-a', idAt(given.named))).body.data;
  expect(document).toMatchObject({ dian_document_id: idAt(given.settled), status: 'ACCEPTED' });
  const statuses = new Map((await list()).map((one: Listed) => [one.dian_document_id, one.status]));
  const isDone = (index: number) => [given.settled, given.accepted].includes(index);
  expect(ids.map(id => statuses.get(id))).toEqual(
    [0, 1].map(index => (isDone(index) ? 'ACCEPTED' : 'PENDING')),
  );
});

test('a ZipKey updates the document whose response was lost together with the key', async () => {
  const { make, send, list, validate } = await anIssuer();
  await send(await make());
  const id = await make();
  // The service takes in the invoice before the connection ends, so it knows a key that the server
  // never received.
  billing.replyAfterProcessing = hangsUp;
  await send(id);
  expect(await list()).toMatchObject([{ status: 'ERROR', dian_track_id: null }, { status: 'ACCEPTED' }]);
  billing.replyAfterProcessing = undefined;
  // The key comes without a document id and has to reach the document in ERROR, not the one
  // already accepted.
  const { document } = (await validate('zip-1')).body.data;
  expect(document).toMatchObject({ dian_document_id: id, status: 'ACCEPTED' });
});

test.each([
  { answer: 'with its status', refusal: says(422, { message: 'Documento procesado anteriormente.' }) },
  { answer: 'in its answer', refusal: says(200, { data: { status: 'REJECTED', dian_track_id: 'zip-2' } }) },
])(
  'a ZipKey updates the document whose first response was lost and whose retry was refused $answer',
  async ({ refusal }) => {
    const { make, send, list, validate } = await anIssuer();
    const id = await make();
    // With a 404 for the state, the retry cannot be settled by a status request and really is
    // sent.
    answering({ state: says(404) });
    billing.replyAfterProcessing = hangsUp;
    await send(id);
    billing.replyAfterProcessing = undefined;
    answering({ invoice: refusal, state: says(404) });
    await send(id);
    // A refusal normally frees the number. Here it is kept, because the first attempt may have
    // arrived under it.
    expect(await list()).toMatchObject([{ status: 'REJECTED', full_number: 'SETP990000000' }]);
    billing.answers = undefined;
    const { document } = (await validate('zip-1')).body.data;
    // The key of the first attempt takes the place of "zip-2", which the refusal in the second row
    // brought along. The errors of that refusal are cleared as well.
    expect(document).toMatchObject({ dian_document_id: id, status: 'ACCEPTED', dian_track_id: 'zip-1' });
    expect(await list()).toMatchObject([{ status: 'ACCEPTED', validation_errors: [] }]);
  },
);

test('the ZipKey of a refused attempt does not update the next attempt', async () => {
  const { make, send, list, validate } = await anIssuer();
  const id = await make();
  answering({ invoice: says(200, { data: { status: 'REJECTED', uuid: 'CUFE-0', dian_track_id: 'zip-a' } }) });
  await send(id);
  answering({ invoice: hangsUp });
  await send(id);
  // Starting a new attempt removes the `uuid` and the key of the refused one. If they stayed, a
  // lookup of "zip-a" would settle the wrong attempt.
  expect(await list()).toMatchObject([{ status: 'ERROR', uuid: null, dian_track_id: null }]);
  billing.answers = undefined;
  expect((await validate('zip-a')).body.data).not.toHaveProperty('document');
});

test('a configuration or certificate that the billing service refuses counts as not delivered', async () => {
  const owner = await anOwner();
  const no = { success: false, message: 'La clave está errada.' };
  billing.answers = ({ call }, response) =>
    /(configuration|certificate)$/.test(call) && says(200, no)(response);
  // The request to save still returns the configuration, but marked as not ready and with the
  // reason of the billing service. A refused certificate is answered with 422 instead and does not
  // count as present.
  const { data } = (await owner.put('/api/dian/configuration', SETUP)).body;
  expect(data).toMatchObject({ ready: false, last_error: no.message });
  expect(await uploadCertificate(owner)).toMatchObject({ status: 422, body: { message: no.message } });
  expect((await owner.get('/api/dian/configuration')).body.data.has_certificate).toBe(false);
});
