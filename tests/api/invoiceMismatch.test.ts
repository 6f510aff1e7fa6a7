/*
 * Checks that changes to a sale and to its invoice stay consistent: which invoice the cashier is
 * told to correct, when a credit note is due, and when a sale can be deleted. `anInvoicedSale`
 * brings a credit sale to the wanted invoice state, after which the tests cancel, edit or delete
 * the sale through the API. `INVOICE_STATES` feeds both the change tests and the deletion test, so
 * its `told` values define the expected notices as well as whether deletion is blocked.
 */
import { setTimeout as pause } from 'node:timers/promises';
import { afterAll, beforeEach, expect, test } from 'vitest';
import { db } from '../../server/lib/database.ts';
import { Product } from '../../server/model/catalog/product.ts';
import { DianDocument } from '../../server/model/invoicing/dianDocument.ts';
import { PosSale } from '../../server/model/sales/posSale.ts';
import { formatBusinessDateTime } from '../../server/utils/businessTime.ts';
import { aBillingService, hangsUp, says } from '../support/billingService.ts';
import { aSaleToInvoice, createDocument } from '../support/invoicing.ts';
import type { Person } from '../support/server.ts';

const billing = await aBillingService();
afterAll(billing.close);
beforeEach(billing.connect);
const { answering } = billing;

/**
 * The invoice of each test's shop is its first document and therefore gets this number.
 */
const NUMBER = 'SETP990000000';
const accepted = says(200, { data: { status: 'ACCEPTED' } });
const pending = says(200, { data: { status: 'PENDING' } });
const refused = says(422, { message: 'El NIT no existe.' });

/** A credit sale with an invoice, which is sent only if there is a response from the billing service. */
async function anInvoicedSale(invoice?: typeof accepted) {
  // The undefined payment method overrides the default one, which makes this a sale on credit. The
  // discount of 100 leaves 900 to be invoiced, the amount paid in the test of changes below.
  const shop = await aSaleToInvoice(({ client_id }) => ({
    ...{ client_id, payment_status: 'PENDING', payment_method_id: undefined },
    ...{ discount: 100, total_amount: 900 },
  }));
  const { dian_document_id: id } = (await shop.invoiceNextClient()).body.data;
  // Acts on the invoice itself unless another document id is given, as for credit notes.
  const act = (action: string, key = id) => shop.owner.post(`/api/dian/documents/${key}/${action}`);
  answering({ invoice });
  if (invoice) await act('send');
  return { ...shop, id, act, path: `/api/pos-sales/${shop.sale_id}` };
}

/**
 * An accepted invoice has to be credited. One that is pending or whose answer was lost may still
 * become valid, so it is named as undecided. A refused or unsent invoice needs no correction and
 * gives no notice.
 */
const INVOICE_STATES = [
  { state: 'accepted', invoice: accepted, told: { invoice_to_credit: NUMBER } },
  { state: 'undecided', invoice: pending, told: { undecided_invoice: NUMBER } },
  { state: 'lost', invoice: hangsUp, told: { undecided_invoice: NUMBER } },
  { state: 'refused', invoice: refused, told: {} },
  { state: 'unsent', invoice: undefined, told: {} },
];

/**
 * The JSON round trip drops members that are undefined, so a response without notices becomes an
 * empty object.
 */
const invoiceNoticesOf = ({ invoice_to_credit, undecided_invoice }: Record<string, unknown>) =>
  JSON.parse(JSON.stringify({ invoice_to_credit, undecided_invoice }));

const SALE_CHANGES = {
  cancelled: (owner: Person, path: string) => owner.post(`${path}/cancel`),
  'changed to cancelled': (owner: Person, path: string) => owner.put(path, { status: 'CANCELLED' }),
  'given more goods': (owner: Person, path: string, product_id = 0) =>
    owner.put(path, { saleItems: [{ product_id, quantity: 3, unit_price: 1000 }], request_id: 'a' }),
};

// Combines the five invoice states with the three changes, which gives fifteen tests.
test.each(
  INVOICE_STATES.flatMap(row =>
    Object.entries(SALE_CHANGES).map(([action, take]) => ({ ...row, action, take })),
  ),
)('a sale whose invoice is $state names the invoice to correct, if any, when it is $action', async given => {
  const { owner, path, products } = await anInvoicedSale(given.invoice);
  const { status, body } = await given.take(owner, path, products[0]);
  // The change succeeds with status 200 in every state; the invoice adds a notice but does not
  // block it.
  expect([status, invoiceNoticesOf(body.data)]).toEqual([200, given.told]);
});

interface Change {
  change: string;
  fits: boolean;
  /** Changes of the only line of the sale. */
  line?: object;
  /** Changes of the sale itself. */
  sale?: object;
  /** True if the invoice is from an earlier version, which stored no product keys. */
  isEarlier?: boolean;
}

// An empty `line` sends the sold line again unchanged, whereas a row without `line` sends no lines
// at all. Product 0 is replaced by the second product of the shop further down.
test.each<Change>([
  { change: 'other notes', fits: true, sale: { notes: 'Para llevar' } },
  { change: 'the same goods under a new name', fits: true, line: {} },
  { change: 'its payment', fits: true, line: {}, sale: { payment_status: 'PAID', status: 'COMPLETED' } },
  { change: 'nothing', fits: true, line: {}, isEarlier: true },
  { change: 'the quantity', fits: false, line: { quantity: 2 }, isEarlier: true },
  { change: 'other goods for the same money', fits: false, line: { product_id: 0, sold_item_id: undefined } },
  { change: 'a higher price', fits: false, line: { unit_price: 2000 } },
  { change: 'no discount', fits: false, line: {}, sale: { discount: 0 } },
  {
    change: 'a total that cannot be invoiced',
    fits: false,
    line: { unit_price: 0, tax: 900 },
    sale: { discount: 0 },
  },
])('after a change to $change the invoice matches: $fits', async ({ fits, line, sale, isEarlier }) => {
  const { owner, path, products, cash, id: dian_document_id } = await anInvoicedSale(accepted);
  const [product_id, other] = products;
  // The product is renamed in every row after the invoice was sent, so a match that relied on the
  // product name would fail even for unchanged goods.
  await Product.update({ name: 'Arroz blanco' }, { product_id });
  const { payload } = (await DianDocument.findByKey(dian_document_id)) ?? {};
  const stored = JSON.parse(JSON.stringify(payload), (name, value) => {
    // Returning undefined from the reviver deletes the member, at any depth of the payload.
    if (isEarlier && name === 'product_id') return undefined;
    // Reverses the members of objects, as MySQL does not keep their order.
    const isRecord = typeof value === 'object' && !Array.isArray(value);
    return isRecord ? Object.fromEntries(Object.entries(value).reverse()) : value;
  });
  await DianDocument.update({ payload: stored }, { dian_document_id });
  const [sold] = (await owner.get(path)).body.data.saleItems;
  const changed = line && { ...sold, sold_item_id: sold.item_id, ...line };
  if (changed?.product_id === 0) changed.product_id = other;
  const payments = [{ payment_method_id: cash, amount: 900 }];
  // `sale` is spread last so that its `discount: 0` replaces the 100 set with the lines. Payments
  // are sent only in the row that changes the payment status, and cover the total of 900.
  const { status, body } = await owner.put(path, {
    ...(changed && { saleItems: [changed], discount: 100 }),
    ...(sale && 'payment_status' in sale && { payments }),
    ...sale,
  });
  expect([status, invoiceNoticesOf(body.data ?? body)]).toEqual([
    200,
    fits ? {} : { invoice_to_credit: NUMBER },
  ]);
  // The list of invoices says the same as the response to the cashier.
  expect((await owner.get('/api/dian/documents')).body.data).toMatchObject([{ credit_note_due: !fits }]);
});

test('an invoice that is accepted after its sale was cancelled asks for a credit note until it has one', async () => {
  const { owner, id, act, path, sale_id } = await anInvoicedSale(pending);
  // The list starts with the newest document, so the last entry is still the invoice after credit
  // notes were added.
  const due = async () => (await owner.get('/api/dian/documents')).body.data.at(-1).credit_note_due;
  await owner.post(`${path}/cancel`);
  // A credit note is not due yet, because a pending invoice may still be rejected.
  expect(await due()).toBe(false);
  answering({ state: accepted });
  expect((await act('status')).body.data).toMatchObject({ status: 'ACCEPTED', credit_note_due: true });
  expect(await due()).toBe(true);
  billing.answers = undefined;
  const note = { document_type: 'CREDIT_NOTE', corrected_document_id: id };
  const made = (await owner.post(`/api/dian/documents/from-sale/${sale_id}`, note)).body.data;
  // Both credit notes are created while neither has been sent, so the second one is still allowed
  // at this point. Once the first is accepted, the invoice is fully credited and the other must be
  // stopped when it is sent.
  const twin = (await owner.post(`/api/dian/documents/from-sale/${sale_id}`, note)).body.data;
  expect((await act('send', made.dian_document_id)).body.data.status).toBe('ACCEPTED');
  expect(await due()).toBe(false);
  // A second credit note that was created earlier cannot be sent any more.
  expect((await act('send', twin.dian_document_id)).status).toBe(409);
  expect((await createDocument(owner, note)).status).toBe(409);
});

test.each(INVOICE_STATES)(
  'an unpaid sale whose invoice is $state is deleted only if that invoice cannot have arrived',
  async given => {
    const { owner, path } = await anInvoicedSale(given.invoice);
    // Any notice means that the invoice was accepted or may have arrived, and then the deletion
    // must be refused with 409.
    const isHeld = Object.keys(given.told).length > 0;
    expect((await owner.delete(path)).status).toBe(isHeld ? 409 : 200);
  },
);

test('a sale cannot be deleted while its invoice is being sent', async () => {
  const { owner, path, sale_id, id: dian_document_id } = await anInvoicedSale();
  // Holds the lock on the sale while the deletion is requested and the invoice changes to SENDING.
  // The deletion must judge the invoice by its state after the lock is released; a check made
  // earlier would still see an unsent invoice and delete the sale.
  const deletion = await db.transaction(async () => {
    await PosSale.findByKey(sale_id, { lock: true });
    const reply = owner.delete(path);
    // Gives the deletion time to reach the locked sale before the invoice changes.
    await pause(300);
    const sent = { status: 'SENDING', is_submitted: true, sent_at: formatBusinessDateTime() };
    await DianDocument.update(sent, { dian_document_id });
    // Wrapped in an array, as the transaction would otherwise await the response and block it.
    return [reply];
  });
  expect((await deletion[0])?.status).toBe(409);
});
