/*
 * Follows invoices and their credit and debit notes from a sale to the billing service, and checks
 * which of them the document list puts first because something is still missing. Each test sets up
 * its own shop, issues and sends documents, then changes, cancels or replaces the sale and reads
 * the list again. The billing service is shared: a test sets its answers before it sends, and sets
 * them to undefined to have documents accepted again. Amounts are mostly units of 1000, so the
 * totals of sale, invoice and notes can be compared at a glance.
 */
import { afterAll, beforeEach, expect, test } from 'vitest';
import { DianDocument } from '../../server/model/invoicing/dianDocument.ts';
import { aBillingService, hangsUp, says } from '../support/billingService.ts';
import { createDocument, PAYLOAD, REAL_PAYLOAD, setUpInvoicing } from '../support/invoicing.ts';
import { anOpenShop } from '../support/shop.ts';

/**
 * Started once while the module loads and closed after the last test. It also records the requests
 * it gets, which askedFor returns.
 */
const billing = await aBillingService();
afterAll(billing.close);
beforeEach(billing.connect);

/**
 * Numbers start at 1, so the first invoice of a new shop is FE1 and the tests can name the numbers
 * that follow.
 */
const PRODUCTION = {
  environment: 'PRODUCTION',
  numbering_prefix: 'FE',
  numbering_from: 1,
  numbering_to: 5000,
  last_number: '',
};

const client = { name: 'Ana Gómez', identification_number: '52123456' };

interface Listed {
  dian_document_id: number;
  full_number: string | null;
  status: string;
  needs_attention: boolean;
  credit_note_due: boolean;
  new_invoice_due: boolean;
  client: { document_type?: string };
}

/** A shop that issues real invoices, with functions for its sales and documents. */
async function anInvoicingShop() {
  // A stock of 1000 keeps repeated sales of the same product from running out.
  const shop = await anOpenShop({ products: [{ stock: 1000 }] });
  const { owner, products, sell } = shop;
  await setUpInvoicing(owner);
  await owner.put('/api/dian/configuration', PRODUCTION);
  const send = (id: number) => owner.post(`/api/dian/documents/${id}/send`);
  // Issues and signs a document for a sale, but does not send it. The form may turn it into a
  // note, with document_type and corrected_document_id, or give it another payload.
  const invoice = async (sale_id: number, form: object = {}): Promise<number> => {
    const path = `/api/dian/documents/from-sale/${sale_id}`;
    const { status, body } = await owner.post(path, { auto_sign: true, ...form });
    expect(status).toBe(201);
    return body.data.dian_document_id;
  };
  /** Sends a document without a sale, by default an invoice. It is accepted. */
  const sendAnother = async (form: object = {}) => {
    // A payload in the form replaces this one as a whole, because the form is spread last.
    const payload = { ...REAL_PAYLOAD, client };
    const { data } = (await createDocument(owner, { payload, ...form })).body;
    // Works only while the billing service accepts documents, so refusing answers have to be
    // withdrawn before this is called.
    expect((await send(data.dian_document_id)).body.data.status).toBe('ACCEPTED');
  };
  return {
    ...shop,
    invoice,
    send,
    /** A sale, by default of one unit, with an invoice that is not sent yet. */
    async aSale(quantity = 1) {
      const { sale_id, invoice_number } = (await sell(products[0] ?? 0, quantity)).body.data.sale;
      const path = `/api/pos-sales/${sale_id}`;
      // Replaces the items and clears discount and tax, so the sale is then worth exactly its
      // units times 1000: changeTo(3) makes it 3000.
      const changeTo = async (units: number) => {
        const saleItems = [{ product_id: products[0], quantity: units, unit_price: 1000 }];
        expect((await owner.put(path, { saleItems, discount: 0, tax: 0 })).status).toBe(200);
      };
      return { path, sale_id, invoice_number, changeTo, id: await invoice(sale_id) };
    },
    sendAnother,
    /** Sends a note over units of the goods. */
    sendNote: (corrected_document_id: number, document_type: string, quantity: number) =>
      sendAnother({
        ...{ document_type, corrected_document_id },
        payload: { client, items: [{ name: 'Arroz', quantity, unit_price: 1000 }] },
      }),
    /** Cancels a sale, unless it is cancelled already, and sells one unit in its place. */
    async chargeAnew(path: string): Promise<{ sale_id: number; invoice_number: string }> {
      // The reply is not checked, since a second call for the same sale finds it cancelled
      // already.
      await owner.post(`${path}/cancel`);
      const { data } = (await owner.get(path)).body;
      // The sale is read with its replacement as an object, but is handed over with the invoice
      // number of that replacement. On the first call there is none and the field stays undefined.
      const cancelled_sale = { ...data, replaced_by: data.replaced_by?.invoice_number };
      const { status, body } = await sell(products[0] ?? 0, 1, { cancelled_sale });
      expect(status).toBe(201);
      return body.data.sale;
    },
    // Asks for one page of 100, so in a shop with more documents the order decides what an owner
    // sees.
    list: async (): Promise<Listed[]> => (await owner.get('/api/dian/documents?limit=100')).body.data,
  };
}

test('after 150 others, an owner finds the five invoices that need attention, and corrects them', async () => {
  const { owner, aSale, invoice, send, sendAnother, list } = await anInvoicingShop();
  const { answering } = billing;
  // The elements are awaited one after the other, so these sales get FE1, FE2 and FE3, and the
  // next two FE4 and FE5.
  const [refused, unanswered, unsent] = [await aSale(), await aSale(), await aSale()];
  const [cancelled, changed] = [await aSale(), await aSale()];
  for (const { id } of [cancelled, changed]) await send(id);
  // Set after the first two invoices were accepted, so that each group meets a different answer:
  // accepted, refused, then no answer.
  answering({ invoice: says(422, { message: 'El NIT no existe.' }) });
  await send(refused.id);
  answering({ invoice: hangsUp });
  await send(unanswered.id);
  billing.answers = undefined;
  await owner.post(`${cancelled.path}/cancel`);
  await changed.changeTo(3);
  await Promise.all(Array.from({ length: 150 }, () => sendAnother()));

  const shown = await list();
  expect(shown).toHaveLength(100);
  // The five come first, newest to oldest, although 150 later documents exist. The refused invoice
  // has lost FE1, which is given out again: the 150 others take FE1 and FE6 to FE154, so the
  // newest is FE154 and not FE155.
  expect(shown.slice(0, 6)).toMatchObject([
    { full_number: 'FE5', status: 'ACCEPTED', credit_note_due: true, sale: { status: 'COMPLETED' } },
    { full_number: 'FE4', status: 'ACCEPTED', credit_note_due: true, sale: { status: 'CANCELLED' } },
    { full_number: 'FE3', status: 'READY', sent_at: null },
    { full_number: 'FE2', status: 'ERROR', validation_errors: [expect.stringContaining('no respondió')] },
    { full_number: null, status: 'REJECTED', validation_errors: ['El NIT no existe.'] },
    { full_number: 'FE154', status: 'ACCEPTED', needs_attention: false, credit_note_due: false },
  ]);

  // A refused invoice is replaced by a new one from the same sale, while the unanswered and the
  // unsent one are sent as they are.
  const done = [await invoice(refused.sale_id, { payload: { client } }), unanswered.id, unsent.id];
  const { data: correctable } = (await owner.get('/api/dian/documents/correctable')).body;
  // The 150 others and the two accepted invoices can be corrected. The refused, unanswered and
  // unsent ones do not count.
  expect(correctable).toHaveLength(152);
  expect(correctable.slice(0, 2)).toMatchObject([{ full_number: 'FE5' }, { full_number: 'FE4' }]);
  for (const { sale_id, id } of [cancelled, changed]) {
    done.push(await invoice(sale_id, { document_type: 'CREDIT_NOTE', corrected_document_id: id }));
  }
  for (const id of done) expect((await send(id)).body.data.status).toBe('ACCEPTED');
  // The changed sale needs a new invoice once its old one is reversed, now for 3 units at 1000.
  expect((await send(await invoice(changed.sale_id))).body.data.total_amount).toBe(3000);
  expect((await list()).filter(({ needs_attention }) => needs_attention)).toEqual([]);
});

test.each([
  { document: 'the unsent invoice of a cancelled sale', environment: 'PRODUCTION' },
  { document: 'an unsent test of a company that is in production', environment: 'HABILITATION' },
])('$document is not listed first', async ({ environment }) => {
  const { owner, aSale, sendAnother, list } = await anInvoicingShop();
  // Set before the sale, so that its invoice is issued in this environment.
  await owner.put('/api/dian/configuration', { environment });
  const { path } = await aSale();
  await sendAnother();
  // The unsent invoice is older than the accepted one and still comes first. Without this step,
  // the order after the cancellation or the switch would prove nothing.
  expect((await list())[0]).toMatchObject({ status: 'READY', needs_attention: true });
  if (environment === 'PRODUCTION') await owner.post(`${path}/cancel`);
  else await owner.put('/api/dian/configuration', { environment: 'PRODUCTION' });
  expect(await list()).toMatchObject([
    { status: 'ACCEPTED', needs_attention: false },
    { status: 'READY', needs_attention: false },
  ]);
});

test('missing credit notes are listed before invoices that wait for a response', async () => {
  const { owner, aSale, send, list } = await anInvoicingShop();
  const cancelled = await aSale();
  await send(cancelled.id);
  await owner.post(`${cancelled.path}/cancel`);
  // From here on invoices are left pending. The first one was sent before and stays accepted.
  billing.answering({ invoice: says(200, { success: true, data: { status: 'PENDING' } }) });
  await send((await aSale()).id);
  const { id: unsent } = await aSale();
  // The invoice that lacks a credit note is the oldest and still comes first, then the unsent one,
  // and the pending one last although it is newer than the first.
  expect(await list()).toMatchObject([
    { dian_document_id: cancelled.id, credit_note_due: true },
    { dian_document_id: unsent, needs_attention: true },
    { status: 'PENDING', needs_attention: true },
  ]);
  // A list without accepted documents does not mean that there are none.
  const { data } = (await owner.get('/api/dian/configuration')).body;
  expect(data).toMatchObject({ has_accepted_document: true });
});

test('a credit note over the difference is enough for a sale that is worth less now', async () => {
  const { aSale, send, sendAnother, list } = await anInvoicingShop();
  const { id, changeTo } = await aSale(3);
  await send(id);
  await changeTo(2);
  expect(await list()).toMatchObject([{ credit_note_due: true }]);
  const note = { document_type: 'CREDIT_NOTE', corrected_document_id: id };
  // One unit of 1000 is the difference between the invoice of 3000 and the sale of 2000.
  const returned = { client, items: [{ name: 'Arroz', quantity: 1, unit_price: 1000 }] };
  await sendAnother({ ...note, payload: returned });
  expect(await list()).toMatchObject([{ credit_note_due: false }, { credit_note_due: false }]);
  // Invoice and note leave 2000, but the sale is now worth 1000, so a further credit note is due.
  // The note itself is listed second and may have any state.
  await changeTo(1);
  expect(await list()).toMatchObject([{ full_number: 'FE1', credit_note_due: true }, {}]);
});

test('after its credit note, a changed sale lacks an invoice until a new one is sent', async () => {
  const { aSale, invoice, send, list } = await anInvoicingShop();
  const { id, sale_id, changeTo } = await aSale();
  await send(id);
  await changeTo(3);
  // Without a payload of its own, the note takes back the whole invoice. The sale of 3000 is then
  // left without a valid one.
  await send(await invoice(sale_id, { document_type: 'CREDIT_NOTE', corrected_document_id: id }));
  const due = { needs_attention: true, credit_note_due: false, new_invoice_due: true };
  expect(await list()).toMatchObject([{ full_number: 'FE1', ...due }, { needs_attention: false }]);
  // The reversed invoice does not become valid again.
  await changeTo(1);
  expect(await list()).toMatchObject([{ full_number: 'FE1', ...due }, { needs_attention: false }]);
  await send(await invoice(sale_id));
  expect((await list()).filter(({ needs_attention }) => needs_attention)).toEqual([]);
});

test('a debit note over the difference is enough for a sale that is worth more now, and the invoice shows what its notes leave', async () => {
  const { owner, aSale, send, sendAnother, list } = await anInvoicingShop();
  const { id, path, changeTo } = await aSale();
  await send(id);
  await changeTo(3);
  // A single unit whose price is the amount of the note, so that notes of different amounts can be
  // sent.
  const noteOver = (document_type: string, unit_price: number) => ({
    ...{ document_type, corrected_document_id: id },
    payload: { client, items: [{ name: 'Arroz', quantity: 1, unit_price }] },
  });
  // The invoice of 1000 and the debit note of 2000 together reach the 3000 of the sale. The
  // invoice keeps its total, and corrected_amount holds the sum.
  await sendAnother(noteOver('DEBIT_NOTE', 2000));
  expect(await list()).toMatchObject([
    { credit_note_due: false },
    { credit_note_due: false, total_amount: 1000, corrected_amount: 3000 },
  ]);
  // Both amounts have to be taken back after a cancellation.
  await owner.post(`${path}/cancel`);
  // Takes back 1000 of 3000, so 2000 is still open after the cancellation. The second note brings
  // the rest down to 0.
  await sendAnother(noteOver('CREDIT_NOTE', 1000));
  expect((await list())[0]).toMatchObject({
    full_number: 'FE1',
    credit_note_due: true,
    corrected_amount: 2000,
  });
  await sendAnother(noteOver('CREDIT_NOTE', 2000));
  expect((await list()).filter(({ needs_attention }) => needs_attention)).toEqual([]);
  // With nothing left to do, the invoice falls back to its place by age, which is the last one.
  expect((await list()).at(-1)).toMatchObject({
    full_number: 'FE1',
    total_amount: 1000,
    corrected_amount: 0,
  });
});

test('a refused credit note needs attention until another one is accepted in its place', async () => {
  const { owner, aSale, send, invoice, list } = await anInvoicingShop();
  const { id, sale_id, path } = await aSale();
  await send(id);
  await owner.post(`${path}/cancel`);
  const note = { document_type: 'CREDIT_NOTE', corrected_document_id: id };
  // Refuses credit notes only. For other calls the result is false, which leaves them to the usual
  // answer.
  billing.answers = ({ call }, response) => call.endsWith('/credit-notes') && says(422)(response);
  const refused = await invoice(sale_id, note);
  await send(refused);
  billing.answers = undefined;
  const attentive = async () =>
    (await list()).flatMap(each => (each.needs_attention ? each.dian_document_id : []));
  // Both are listed: the invoice still lacks its credit note, and the refused note is unfinished
  // itself.
  expect(await attentive()).toEqual([id, refused]);
  // A new note is issued, not the old one sent again. Once it is accepted, the refused one no
  // longer needs anything either.
  await send(await invoice(sale_id, note));
  expect(await attentive()).toEqual([]);
});

/** Documents that need something, each with what is missing. */
const needsIn = (documents: Listed[]) =>
  documents.flatMap(({ needs_attention, dian_document_id: id, credit_note_due, new_invoice_due }) =>
    needs_attention ? { id, credit_note_due, new_invoice_due } : [],
  );

test('after a return, the list asks for the credit note of the cancelled sale and for the invoice of the new one', async () => {
  const { owner, products, sell, aSale, send, invoice, list } = await anInvoicingShop();
  const { id, sale_id, path } = await aSale(2);
  await send(id);
  await owner.post(`${path}/cancel`);
  const { data: cancelled_sale } = (await owner.get(path)).body;
  const { sale } = (await sell(products[0] ?? 0, 1, { cancelled_sale })).body.data;
  const { invoice_number } = sale;
  expect(await list()).toMatchObject([{ sale: { replaced_by: { invoice_number } } }]);
  // The missing invoice of the new sale is shown at the invoice of the cancelled one. The two
  // duties are independent: the credit note clears the first, and the invoice of the new sale the
  // second.
  expect(needsIn(await list())).toEqual([{ id, credit_note_due: true, new_invoice_due: true }]);
  await send(await invoice(sale_id, { document_type: 'CREDIT_NOTE', corrected_document_id: id }));
  expect(needsIn(await list())).toEqual([{ id, credit_note_due: false, new_invoice_due: true }]);
  await send(await invoice(sale.sale_id));
  expect(needsIn(await list())).toEqual([]);
});

// A refused or unsent invoice has no effect, so it needs nothing once the replacements are
// invoiced. An unanswered one may have arrived, so it still needs attention in the end.
test.each([
  { invoice: 'refused', reply: says(422, { message: 'El NIT no existe.' }), left: [] },
  { invoice: 'never sent', reply: undefined, left: [] },
  { invoice: 'unanswered', reply: hangsUp, left: [{ status: 'ERROR', new_invoice_due: false }] },
])('a sale that replaces one whose invoice was $invoice needs an invoice', async ({ reply, left }) => {
  const { aSale, send, invoice, chargeAnew, list } = await anInvoicingShop();
  const { id, path } = await aSale(2);
  billing.answering({ invoice: reply });
  // The invoice that was never sent has no reply in its case and skips this step.
  if (reply) await send(id);
  billing.answers = undefined;
  // The same cancelled sale is charged twice, so two new sales lack an invoice.
  const [first, second] = [await chargeAnew(path), await chargeAnew(path)];
  for (const { sale_id, invoice_number } of [first, second]) {
    // The list names the first replacement until it is invoiced and then the second, while it
    // keeps showing the old invoice in front.
    const asked = {
      credit_note_due: false,
      new_invoice_due: true,
      sale: { replaced_by: { invoice_number } },
    };
    expect((await list())[0]).toMatchObject({ dian_document_id: id, ...asked });
    await send(await invoice(sale_id));
  }
  expect((await list()).filter(({ needs_attention }) => needs_attention)).toMatchObject(left);
});

// The invoice is for 2000. A credit note for the change to 1 unit leaves 1000, so a sale of 2 or 3
// units no longer fits, even though 2 is what was invoiced at first. A debit note leaves 3000,
// which does not fit 2 units. A credit and a debit note cancel each other out, leave 2000, and fit
// 2 units again.
test.each([
  { notes: ['CREDIT_NOTE'], units: 1, changed: 2, isDue: true },
  { notes: ['CREDIT_NOTE'], units: 1, changed: 3, isDue: true },
  { notes: ['DEBIT_NOTE'], units: 3, changed: 2, isDue: true },
  { notes: ['CREDIT_NOTE', 'DEBIT_NOTE'], units: 1, changed: 2, isDue: false },
])(
  'after $notes for a sale of $units instead of 2, its invoice is outdated at $changed: $isDue',
  async given => {
    const { aSale, send, sendNote, list } = await anInvoicingShop();
    const { id, changeTo } = await aSale(2);
    await send(id);
    await changeTo(given.units);
    for (const type of given.notes) await sendNote(id, type, 1);
    await changeTo(given.changed);
    const due = { id, credit_note_due: true, new_invoice_due: true };
    expect(needsIn(await list())).toEqual(given.isDue ? [due] : []);
  },
);

test('a note for a later discount or a wrong tax number does not depend on changes of the sale', async () => {
  const { owner, aSale, send, sendNote, invoice, list } = await anInvoicingShop();
  const discounted = await aSale(3);
  await send(discounted.id);
  // The notes leave 2000 while the sale stays at 3000. That is not reported, because the invoice
  // matched the sale when the note was made.
  await sendNote(discounted.id, 'CREDIT_NOTE', 1);
  expect(needsIn(await list())).toEqual([]);
  // The sale is saved without a change, or gets the discount as well.
  for (const units of [3, 2]) {
    await discounted.changeTo(units);
    expect(needsIn(await list())).toEqual([]);
  }
  // The sale had taken over the discount at 2 units, so going back to 3 is a real change and now
  // contradicts the note.
  await discounted.changeTo(3);
  expect(needsIn(await list())).toMatchObject([{ id: discounted.id, credit_note_due: true }]);
  // Brings the first sale back to a settled state, so that the lists below show only the second
  // one.
  await discounted.changeTo(2);

  const { id, path, sale_id, changeTo } = await aSale(2);
  await send(id);
  // Reverses the whole invoice although the sale has not changed, as a correction of the customer
  // would. It waits unsent while the sale changes and returns, and has to stay needed.
  const note = await invoice(sale_id, { document_type: 'CREDIT_NOTE', corrected_document_id: id });
  await changeTo(3);
  await changeTo(2);
  expect(needsIn(await list())).toMatchObject([{ id: note }]);
  expect((await send(note)).body.data.status).toBe('ACCEPTED');
  // Amount and units of the sale match the original invoice again, but that one is reversed, so
  // the sale lacks an invoice.
  expect(needsIn(await list())).toEqual([{ id, credit_note_due: false, new_invoice_due: true }]);
  // A cancelled sale needs no new invoice, and the reversed one has nothing left to take back.
  await owner.post(`${path}/cancel`);
  expect(needsIn(await list())).toEqual([]);
});

test('after the credit note for a wrong tax number, the list asks for the new invoice, and for no other note', async () => {
  const { aSale, send, invoice, list } = await anInvoicingShop();
  const { id, sale_id } = await aSale();
  await send(id);
  const note = { document_type: 'CREDIT_NOTE', corrected_document_id: id };
  // Both notes are issued while the invoice is still untouched, and then meet different answers.
  const [refused, accepted] = [await invoice(sale_id, note), await invoice(sale_id, note)];
  billing.answers = ({ call }, response) => call.endsWith('/credit-notes') && says(422)(response);
  await send(refused);
  billing.answers = undefined;
  // The invoice matches its sale, so only this note tells that something is missing.
  expect(needsIn(await list())).toMatchObject([{ id: accepted }, { id: refused }]);
  // A second attempt at the same note that is never sent.
  await invoice(sale_id, note);
  // One accepted note settles the matter: neither the refused attempt nor the unsent one is listed
  // any more, and what remains is the new invoice.
  await send(accepted);
  expect(needsIn(await list())).toEqual([{ id, credit_note_due: false, new_invoice_due: true }]);
  await send(await invoice(sale_id, { payload: { client } }));
  expect(needsIn(await list())).toEqual([]);
});

test.each([
  { note: 'refused', isSent: true },
  { note: 'unsent', isSent: false },
])('a credit note that is $note is not needed while its sale is changed back', async ({ isSent }) => {
  const { aSale, send, sendAnother, invoice, list } = await anInvoicingShop();
  const { id, sale_id, changeTo } = await aSale(2);
  await send(id);
  // The note is issued for this difference, so it is needed just as long as the sale stays at 1
  // unit.
  await changeTo(1);
  const note = await invoice(sale_id, { document_type: 'CREDIT_NOTE', corrected_document_id: id });
  const numberOfNote = async () =>
    (await list()).find(({ dian_document_id }) => dian_document_id === note)?.full_number;
  // Read before the note is refused or dropped, to compare it with the number that the next
  // document gets.
  const number = await numberOfNote();
  billing.answers = ({ call }, response) => call.endsWith('/credit-notes') && says(422)(response);
  if (isSent) await send(note);
  billing.answers = undefined;
  expect(needsIn(await list())).toMatchObject([{ id }, { id: note }]);
  await changeTo(2);
  expect(needsIn(await list())).toEqual([]);
  // Sending is refused as well, not just hidden in the list, since the note would take back an
  // invoice that is right.
  expect((await send(note)).status).toBe(409);
  await sendAnother();
  // The next invoice takes over the number of the note that is not needed. Nothing needs attention
  // here, so the newest document is listed first.
  expect((await list())[0]?.full_number).toBe(number);

  await changeTo(1);
  expect(needsIn(await list())).toMatchObject([{ id }, { id: note }]);
  expect((await send(note)).body.data.status).toBe('ACCEPTED');
  // The old number belongs to another document by now, so the note has to be given a new one when
  // it is sent after all.
  expect(await numberOfNote()).not.toBe(number);
});

test.each([
  { document: 'the invoice of a cancelled sale', isNote: false },
  { document: 'the credit note for a sale that was changed back', isNote: true },
])(
  '$document that was never answered is needed until the billing service does not find it',
  async ({ isNote }) => {
    const { owner, aSale, send, invoice, list } = await anInvoicingShop();
    const { id, sale_id, path, changeTo } = await aSale(2);
    if (isNote) await send(id);
    await changeTo(1);
    // In one case the lost document is a credit note for an accepted invoice, in the other the
    // invoice itself, which has not been sent before.
    const lost = isNote
      ? await invoice(sale_id, { document_type: 'CREDIT_NOTE', corrected_document_id: id })
      : id;
    const answering = (answer: typeof hangsUp) => {
      // Covers both the sending of documents and the question about their status, so one answer
      // applies to each step. Other calls get the usual reply.
      billing.answers = ({ call }, response) => /notes$|invoices$|documents/.test(call) && answer(response);
    };
    answering(hangsUp);
    await send(lost);
    // Takes away the reason for the lost document. It would drop out of the list now if it were
    // certain that it never arrived.
    if (isNote) await changeTo(2);
    else await owner.post(`${path}/cancel`);
    const ask = async () => (await owner.post(`/api/dian/documents/${lost}/status`)).body.message;
    const unanswered = [{ id: lost, credit_note_due: false, new_invoice_due: false }];
    // A proxy before the billing service answers without JSON.
    for (const answer of [hangsUp, says(502), says(404), says(404, '404 page not found')]) {
      answering(answer);
      await ask();
      expect(needsIn(await list())).toEqual(unanswered);
    }
    // This is a 404 in the form of the billing service itself, the one answer that counts as not
    // found.
    answering(says(404, { message: 'Not found' }));
    expect(await ask()).toBe('El servicio de facturación no encuentra el documento.');
    expect(needsIn(await list())).toEqual([]);
    // Needed again, it may still have arrived and is sent unchanged.
    if (isNote) await owner.post(`${path}/cancel`);
    else await owner.put(path, { status: 'COMPLETED' });
    // The cancelled sale needs the note again, or the restored sale its invoice. The status reply
    // then advises sending it once more.
    expect(needsIn(await list())).toContainEqual(unanswered[0]);
    expect(await ask()).toContain('Envíalo de nuevo');
    billing.answers = undefined;
    expect((await send(lost)).body.data.status).toBe('ACCEPTED');
    expect(needsIn(await list())).toEqual([]);
  },
);

test('the list asks for no invoice of a deleted sale', async () => {
  const { owner, products, lend, aSale, chargeAnew, invoice, send, list } = await anInvoicingShop();
  const replaced = await aSale();
  // The replacement has no invoice, so the list asks for one at the unsent invoice of the
  // cancelled sale.
  await chargeAnew(replaced.path);
  const { sale_id } = await lend(products[0] ?? 0, 1);
  const id = await invoice(sale_id);
  await send(id);
  // Reverses the invoice of a sale that still stands, which is the second way to lack an invoice.
  await send(await invoice(sale_id, { document_type: 'CREDIT_NOTE', corrected_document_id: id }));
  const due = { credit_note_due: false, new_invoice_due: true };
  expect(needsIn(await list())).toEqual([
    { id, ...due },
    { id: replaced.id, ...due },
  ]);
  // Deletes both sales, after which neither reason for a new invoice holds.
  for (const path of [replaced.path, `/api/pos-sales/${sale_id}`]) {
    expect((await owner.delete(path)).status).toBe(200);
  }
  expect(needsIn(await list())).toEqual([]);
});

test('a note is refused for the invoice of another sale', async () => {
  const { owner, aSale, send } = await anInvoicingShop();
  const [first, second] = [await aSale(), await aSale()];
  await send(first.id);
  const note = { document_type: 'CREDIT_NOTE', corrected_document_id: first.id };
  // The refusal names the sale to which the invoice belongs, and the field lets a form point at
  // the wrong input.
  expect(await owner.post(`/api/dian/documents/from-sale/${second.sale_id}`, note)).toMatchObject({
    status: 409,
    body: { message: `Esta factura es de la venta ${first.invoice_number}.`, data: { field: 'sale' } },
  });
});

test.each([
  { customer: 'a named customer', payload: { client }, isDue: true },
  { customer: 'the final consumer', payload: {}, isDue: false },
])('the invoice for $customer is outdated when its credit moves to another client: $isDue', async given => {
  const { owner, products, lend, invoice, send, sendNote, list } = await anInvoicingShop();
  const { client_id } = (await owner.post('/api/clients', { name: 'Luis' })).body.data;
  const { sale_id } = await lend(products[0] ?? 0, 2);
  const id = await invoice(sale_id, { payload: given.payload });
  // One unit is taken back and one is added, so the amount still matches and the customer is the
  // only possible reason for what follows.
  await send(id);
  // Notes do not change the customer of their invoice.
  for (const type of ['CREDIT_NOTE', 'DEBIT_NOTE']) await sendNote(id, type, 1);
  const invoiced = async () => (await list()).find(({ dian_document_id }) => dian_document_id === id);
  expect([needsIn(await list()), await invoiced()]).toMatchObject([[], { is_of_other_client: false }]);
  expect((await owner.put(`/api/pos-sales/${sale_id}`, { client_id })).status).toBe(200);
  const due = { id, credit_note_due: true, new_invoice_due: true };
  // An invoice for the final consumer names nobody, so it stays right when the credit moves. Even
  // so, is_of_other_client becomes true in both cases.
  expect(needsIn(await list())).toEqual(given.isDue ? [due] : []);
  // The next invoice does not begin with the customer of this one.
  expect(await invoiced()).toMatchObject({ is_of_other_client: true });
});

test('credit notes never take back more than their invoice', async () => {
  const { owner, aSale, send, sendAnother } = await anInvoicingShop();
  const { id, path, sale_id } = await aSale(3);
  await send(id);
  const note = { document_type: 'CREDIT_NOTE', corrected_document_id: id };
  // Issued for the full 3000 while nothing was taken back yet. It is kept unsent to see whether
  // the limit is checked again on sending.
  const { body } = await owner.post(`/api/dian/documents/from-sale/${sale_id}`, note);
  const returned = (quantity: number) => ({
    ...note,
    payload: { client, items: [{ name: 'Arroz', quantity, unit_price: 1000 }] },
  });
  expect((await createDocument(owner, returned(4))).status).toBe(409);
  await sendAnother(returned(1));
  await owner.post(`${path}/cancel`);
  // After a note of 1000, 2000 is left. The waiting note, a new one from the sale and one over 3
  // units each ask for 3000 and are refused.
  const refused = [
    await send(body.data.dian_document_id),
    await owner.post(`/api/dian/documents/from-sale/${sale_id}`, note),
    await createDocument(owner, returned(3)),
  ];
  for (const reply of refused) {
    // The message names the amount that is left. The blank is matched with \s because a formatted
    // amount may contain a non-breaking space.
    expect(reply).toMatchObject({ status: 409, body: { message: expect.stringMatching(/\$\s2\.000/) } });
  }
  // Exactly the remaining 2000 is still accepted, so the limit itself is allowed.
  await sendAnother(returned(2));
});

test('an invoice is only sent with the total that its sender has seen', async () => {
  const { owner, aSale, list } = await anInvoicingShop();
  const { id, changeTo } = await aSale();
  const sendSeen = (total_amount: number) => owner.post(`/api/dian/documents/${id}/send`, { total_amount });
  // An unsent invoice follows its sale and is now worth 3000. A sender who still saw 1000 gets a
  // 409, and the document stays ready to be sent.
  await changeTo(3);
  expect((await sendSeen(1000)).status).toBe(409);
  expect(await list()).toMatchObject([{ status: 'READY', total_amount: 3000 }]);
  expect((await sendSeen(3000)).body.data).toMatchObject({ status: 'ACCEPTED', total_amount: 3000 });
});

// Each case lists what is typed and then the number, document type and organization type that are
// sent. From "900.555.112-4" the dots and the check digit go, which leaves 900555112. "52 123 456
// - 7" also loses its last digit, and that digit makes the type 31 instead of 13. Chosen types
// take precedence over derived ones. "AB-123 4" and the number of the foreigner are sent as typed.
test.each([
  { customer: 'a company', typed: { id: '900123456' }, sent: ['900123456', '31', '1'] },
  {
    customer: 'a company with its check digit',
    typed: { id: '900.555.112-4' },
    sent: ['900555112', '31', '1'],
  },
  {
    customer: 'a company with its check digit after a blank',
    typed: { id: '900 555 112 4' },
    sent: ['900555112', '31', '1'],
  },
  {
    customer: 'a company that is chosen to be a person',
    typed: { id: '900.555.112', organization_type: '2' },
    sent: ['900555112', '31', '2'],
  },
  { customer: 'a person', typed: { id: ' 52.123.456' }, sent: ['52123456', '13', '2'] },
  {
    customer: 'a person with a tax number',
    typed: { id: '52123456', document_type: '31' },
    sent: ['52123456', '31', '2'],
    offered: '31',
  },
  {
    customer: 'a person with the check digit of a tax number',
    typed: { id: '52 123 456 - 7' },
    sent: ['52123456', '31', '2'],
    offered: '31',
  },
  { customer: 'a number with letters', typed: { id: 'AB-123 4' }, sent: ['AB-123 4', '31', '2'] },
  {
    customer: 'a foreigner',
    typed: { id: '12.345.678-9', document_type: '42' },
    sent: ['12.345.678-9', '42', '2'],
    offered: '42',
  },
  { customer: 'a customer without a name', typed: {}, sent: ['222222222222', '13', '2'] },
])('the invoice of a sale to $customer has the right number and types', async ({ typed, sent, offered }) => {
  const { products, sell, invoice, send, list } = await anInvoicingShop();
  const { sale_id } = (await sell(products[0] ?? 0, 1)).body.data.sale;
  // Splits the number from the chosen types. In the last case it is undefined and drops out of the
  // JSON, so the invoice gets the number of the final consumer.
  const { id: identification_number, ...types } = typed;
  await send(await invoice(sale_id, { payload: { client: { identification_number, ...types } } }));
  // Looks at what the billing service received and not at the stored document, since the number is
  // completed on the way there.
  const {
    identification_number: number,
    document_type,
    organization_type,
  } = billing.askedFor('/invoices')[0]?.body.client ?? {};
  expect([number, document_type, organization_type]).toEqual(sent);
  // The next invoice begins with this customer, whose corrected number may belong to another type.
  const [{ client: offer } = {}] = await list();
  expect(offer?.document_type).toBe(offered);
});

test('an unsent invoice of an earlier version is sent with the right number and type', async () => {
  const { aSale, send } = await anInvoicingShop();
  const { id: dian_document_id } = await aSale();
  const { payload } = (await DianDocument.findByKey(dian_document_id)) ?? {};
  const customer = { name: 'Ana', identification_number: '52.123.456' };
  // Written straight into the table, with the customer under another key, a dotted number and no
  // type. Sending has to turn 52.123.456 into 52123456 and add the type 13.
  await DianDocument.update({ payload: { ...payload, customer } }, { dian_document_id });
  await send(dian_document_id);
  const sent = { identification_number: '52123456', document_type: '13' };
  expect(billing.askedFor('/invoices')).toMatchObject([{ body: { client: sent } }]);
});

// A note without a client, or with the final consumer, goes to the customer of its invoice. An
// address given with the final consumer is kept and combined with that customer. Another named
// customer takes precedence.
test.each([
  { client: 'no client', typed: {}, to: 'Ana Gómez' },
  { client: 'the final consumer', typed: { client: PAYLOAD.client }, to: 'Ana Gómez' },
  {
    client: 'another address',
    typed: { client: { ...PAYLOAD.client, email: 'ana@shop.co' } },
    to: 'Ana Gómez',
    email: 'ana@shop.co',
  },
  {
    client: 'another customer',
    typed: { client: { name: 'Luis', identification_number: '79123456' } },
    to: 'Luis',
  },
])('a note that names $client goes to $to', async ({ typed, to, email }) => {
  const { owner, aSale, invoice, send } = await anInvoicingShop();
  const { sale_id } = await aSale(3);
  const corrected_document_id = await invoice(sale_id, { payload: { client } });
  await send(corrected_document_id);
  const payload = { items: [{ name: 'Arroz', quantity: 1, unit_price: 1000 }], ...typed };
  const ofInvoice = { corrected_document_id, payload };
  // The credit note is created directly and the debit note from the sale, so both ways of making a
  // note have to find the same customer.
  const credit = await createDocument(owner, { document_type: 'CREDIT_NOTE', ...ofInvoice });
  await send(credit.body.data.dian_document_id);
  await send(await invoice(sale_id, { document_type: 'DEBIT_NOTE', ...ofInvoice }));
  // The ending is shared by the calls for credit and debit notes, so this returns both in the
  // order they were sent.
  const customers = billing.askedFor('-notes').map(({ body }) => body.client);
  expect(customers).toMatchObject([{ name: to }, { name: to }]);
  expect(customers.map(customer => customer.email)).toEqual([email, email]);
});

test('after a new resolution with the same prefix, a waiting invoice gets a number of its range', async () => {
  const { owner, aSale, send, list } = await anInvoicingShop();
  const { id } = await aSale();
  // The prefix stays FE and the range moves to 5001 to 9000. The number that the waiting invoice
  // holds lies outside it, so the list shows none until sending gives it FE5001.
  const resolution = { resolution_number: '18760000002', numbering_from: 5001, numbering_to: 9000 };
  await owner.put('/api/dian/configuration', resolution);
  // The confirmation before sending names the number of the list.
  expect(await list()).toMatchObject([{ full_number: null, status: 'READY' }]);
  expect((await send(id)).body.data).toMatchObject({ status: 'ACCEPTED', full_number: 'FE5001' });
  expect(billing.askedFor('/invoices')).toMatchObject([{ body: { prefix: 'FE', number: 5001 } }]);
});

test.each([
  { customer: 'the final consumer', form: {}, status: 200, to: 'luis@shop.co' },
  { customer: 'a customer typed for the client before', form: { payload: { client } }, status: 409 },
])('an unsent invoice for $customer does not go to the previous client of its sale', async given => {
  const { owner, client_id, products, sell, invoice, send } = await anInvoicingShop();
  await owner.put(`/api/clients/${client_id}`, { email: 'rosa@shop.co' });
  const { client_id: other } = (await owner.post('/api/clients', { name: 'Luis', email: 'luis@shop.co' }))
    .body.data;
  const { sale_id } = (await sell(products[0] ?? 0, 1, { client_id })).body.data.sale;
  const id = await invoice(sale_id, given.form);
  // The sale moves to the other client after its invoice was issued, so the waiting invoice may
  // still point at the client before.
  expect((await owner.put(`/api/pos-sales/${sale_id}`, { client_id: other })).status).toBe(200);
  expect((await send(id)).status).toBe(given.status);
  const sent = billing.askedFor('/invoices').map(({ body }) => body.email?.to);
  // The invoice without a typed customer goes to the new client. The other one is refused, and the
  // empty list shows that no request reached the billing service.
  expect(sent).toEqual(given.to ? [given.to] : []);
});
