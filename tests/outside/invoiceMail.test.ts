/*
 * Follows invoices from their creation through a local billing service to the customer's mailbox
 * on a local SMTP server. `aMailingOwner` stores the mail account of a company, and `sendTo`
 * creates and sends a document and returns a function that asks for its status, which also retries
 * a waiting mail. Mailing continues after the response, so tests poll with `mailed` until the
 * newest document shows the expected state. Tests steer both servers through `invoiceAnswer`,
 * `billing.answers` and `mailServer`, which are restored before each test together with the stored
 * documents and settings.
 */
import { afterAll, beforeEach, expect, test } from 'vitest';
import { DianDocument } from '../../server/model/invoicing/dianDocument.ts';
import { DianSettings } from '../../server/model/invoicing/dianSettings.ts';
import { formatBusinessDateTime } from '../../server/utils/businessTime.ts';
import { aBillingService } from '../support/billingService.ts';
import { createDocument, PAYLOAD, REAL_PAYLOAD, setUpInvoicing } from '../support/invoicing.ts';
import { aMailServer, decodeMail } from '../support/mailServer.ts';
import { anOwner, type Person } from '../support/server.ts';
import { aShop } from '../support/shop.ts';

const billing = await aBillingService();
const mailServer = await aMailServer();
afterAll(() => {
  billing.close();
  mailServer.close();
});

/** Response of the billing service to each invoice. */
const invoiceAnswer = {
  status: 'ACCEPTED',
  uuid: 'CUFE-<1>',
  pdf_base64: 'JVBERi0xLjQ=',
  xml_base64: 'PEludm9pY2UvPg==',
};

/** Owner of the first company, who administers the server and so may use a mail server on a local address. */
const host = await anOwner();

beforeEach(async () => {
  // The tests look at the first document in the list and at the number SETP990000000, so documents
  // left by an earlier test would disturb them.
  await DianDocument.destroy({});
  await DianSettings.destroy({});
  mailServer.mails.length = 0;
  Object.assign(mailServer, { password: 'correo', isSilent: false });
  invoiceAnswer.status = 'ACCEPTED';
  billing.asked = [];
  // Answers the calls that create or look up documents. For other calls the expression is false
  // and this function writes no response.
  billing.answers = ({ call }, response) =>
    /invoices$|notes$|documents/.test(call) && response.end(JSON.stringify({ data: invoiceAnswer }));
  Object.assign(process.env, {
    DIAN_BILLING_API_URL: billing.url,
    DIAN_BILLING_ADMIN_KEY: 'admin-key',
    DIAN_STAND_IN: '',
    SMTP_TIMEOUT_MS: '',
  });
});

/**
 * The password equals the one that the mail server accepts after the reset. The port is known only
 * at run time, so `aMailingOwner` adds it.
 */
const ACCOUNT = {
  environment: 'PRODUCTION',
  smtp_enabled: true,
  smtp_host: '127.0.0.1',
  smtp_secure: false,
  smtp_user: 'caja@pan.co',
  smtp_password: 'correo',
  smtp_from_email: 'facturas@pan.co',
  smtp_from_name: 'Pan & Sol',
};
const CUSTOMER = { ...PAYLOAD.client, name: 'Ana <b>', email: 'ana@shop.co' };
const WITHOUT_ADDRESS = { ...CUSTOMER, email: '' };

/** An owner whose company sends its invoices through its own mail account. */
async function aMailingOwner(account: object = {}, owner = host) {
  await setUpInvoicing(owner);
  // `account` is spread last, so a test can replace any field, including the port.
  await owner.put('/api/dian/configuration', { ...ACCOUNT, smtp_port: mailServer.port, ...account });
  return owner;
}

/** Creates and sends a document for the customer, and returns a function that requests its status. */
async function sendTo(owner: Person, client: object, more: object = {}) {
  // `more` is spread after the payload, so a note can bring its own payload and document type.
  const { body } = await createDocument(owner, { payload: { ...REAL_PAYLOAD, client }, ...more });
  const path = `/api/dian/documents/${body.data.dian_document_id}`;
  const sent = await owner.post(`${path}/send`);
  // Compares with the status that the billing service gives at this moment, so a test must set
  // `invoiceAnswer.status` before it calls this function.
  expect(sent).toMatchObject({ status: 200, body: { data: { status: invoiceAnswer.status } } });
  return { id: body.data.dian_document_id as number, ask: () => owner.post(`${path}/status`) };
}

const newest = async (owner: Person) => (await owner.get('/api/dian/documents')).body.data[0];
/**
 * Repeats the request until the state matches or the time is up. The result must be awaited, or
 * the test goes on before the mail is settled.
 */
const mailed = async (owner: Person, state: object) => expect.poll(() => newest(owner)).toMatchObject(state);

test('an accepted invoice is mailed to its customer once, with its files, and names cannot inject headers or HTML', async () => {
  // The templates place a line break, tags and a quotation mark where they could start a header,
  // an element or an attribute.
  const owner = await aMailingOwner({
    invoice_email_subject_template: '{{invoice_number}} para {{customer_name}}\r\nBcc: otro@shop.co',
    invoice_email_html_template: '{{logo}}{{customer_name}}, {{company_name}}, {{total_amount}}, {{uuid}}',
    invoice_email_logo_url: 'https://pan.co/logo.png" onerror="alert(1)',
  });
  const { ask } = await sendTo(owner, CUSTOMER);
  // Two requests at once may meet the mail while it is still being sent, and the one after `SENT`
  // comes when it is done. None of them may cause a second mail.
  await Promise.all([ask(), ask()]);
  await mailed(owner, { email_status: 'SENT', email_note: null });
  await ask();
  const [mail, ...others] = mailServer.mails;
  expect([mail?.to, others]).toEqual(['<ana@shop.co>', []]);
  const content = decodeMail(mail?.content);
  expect(content).toMatch(/^From: "?Pan & Sol"? <facturas@pan.co>$/m);
  // The line break became a blank, so `Bcc:` is mere text in the subject.
  expect(content).toMatch(/^Subject: SETP990000000 para Ana <b> Bcc: otro@shop.co$/m);
  expect(content).toContain('Ana &lt;b&gt;, Pan &amp; Sol, $ 11.900, CUFE-&lt;1&gt;');
  // The escaped quotation mark keeps `onerror` inside the value of `src`.
  expect(content).toContain('src="https://pan.co/logo.png&quot; onerror=&quot;alert(1)"');
  // The `s` flag lets the dot match line breaks, so one expression can check that the PDF comes
  // before the XML.
  expect(content).toMatch(/filename=SETP990000000.pdf\s+JVBERi0xLjQ.*filename=SETP990000000.xml/s);
  // The billing service sends no second mail, and the list contains no files.
  expect(billing.askedFor('/invoices')[0]?.body).toMatchObject({ send_email: false });
  expect(billing.askedFor('/invoices')[0]?.body).not.toHaveProperty('email');
  expect(JSON.stringify(await newest(owner))).not.toContain('JVBERi0xLjQ=');
});

test.each([
  { trouble: 'refuses the password', state: { password: 'other' }, note: /usuario o la clave/ },
  { trouble: 'never answers', state: { isSilent: true }, patience: '300', note: /no respondió/ },
  { trouble: 'is away', account: { smtp_port: 1 }, note: /no respondió/ },
  { trouble: 'was not named', account: { smtp_host: '' }, note: /Falta el host/ },
])('a mail server that $trouble only delays the mail until the next status request', async given => {
  // `Object.assign` ignores an undefined source, so rows without `state` leave the mail server as
  // it is.
  Object.assign(mailServer, given.state);
  process.env.SMTP_TIMEOUT_MS = given.patience ?? '';
  const owner = await aMailingOwner(given.account);
  const { ask } = await sendTo(owner, CUSTOMER);
  // Waits for the note as well, which shows that the first attempt has ended before the trouble is
  // removed.
  await mailed(owner, { email_status: 'WAITING', email_note: expect.stringMatching(given.note) });
  expect(mailServer.mails).toEqual([]);

  Object.assign(mailServer, { password: 'correo', isSilent: false });
  process.env.SMTP_TIMEOUT_MS = '';
  // Sends just the two fields that a row may have changed. The mail can go out afterwards, so the
  // stored user and password are kept.
  await owner.put('/api/dian/configuration', { smtp_host: '127.0.0.1', smtp_port: mailServer.port });
  expect((await ask()).status).toBe(200);
  await mailed(owner, { email_status: 'SENT', email_note: null });
  expect(mailServer.mails).toHaveLength(1);
});

test('a mail that was refused for its address goes to the corrected one of the client', async () => {
  const owner = await aMailingOwner();
  const { client_id, location_id, cash, products } = await aShop({ owner });
  const correctClient = (email: string) => owner.put(`/api/clients/${client_id}`, { email });
  await correctClient('rosa@nowhere.co');
  const sale = await owner.post('/api/pos-sales', {
    ...{ client_id, location_id, payment_method_id: cash, total_amount: 1000 },
    saleItems: [{ product_id: products[0], quantity: 1, unit_price: 1000 }],
  });
  // Without a payload the invoice takes its customer from the sale, and with it the address that
  // the mail server refuses.
  const { data } = (await owner.post(`/api/dian/documents/from-sale/${sale.body.data.sale_id}`, {})).body;
  const path = `/api/dian/documents/${data.dian_document_id}`;
  await owner.post(`${path}/send`);
  const refused = { email_status: 'WAITING', email_note: expect.stringContaining('la dirección') };
  // Unlike a mail server that is away, a bad address can be corrected by the shop, so the document
  // is marked for attention.
  await mailed(owner, { ...refused, needs_attention: true });
  await correctClient('rosa@shop.co');
  // The address is read from the client again for this attempt, as the document itself was not
  // changed.
  await owner.post(`${path}/status`);
  await mailed(owner, { email_status: 'SENT', email_note: null, needs_attention: false });
  expect(mailServer.mails).toMatchObject([{ to: '<rosa@shop.co>' }]);
});

test('an accepted invoice goes to another address that is typed for its sale, but to no other customer', async () => {
  const owner = await aMailingOwner();
  const { location_id, cash, products } = await aShop({ owner });
  // The sale names no client, so the customer is the one typed in the payload.
  const sale = await owner.post('/api/pos-sales', {
    ...{ location_id, payment_method_id: cash, total_amount: 1000 },
    saleItems: [{ product_id: products[0], quantity: 1, unit_price: 1000 }],
  });
  const customer = { name: 'Ana', identification_number: '52123456' };
  // Called repeatedly for one sale: the first call creates the invoice, and later ones either mail
  // it again or are refused.
  const invoiceTo = (client: object) =>
    owner.post(`/api/dian/documents/from-sale/${sale.body.data.sale_id}`, { payload: { client } });
  const { data } = (await invoiceTo({ ...customer, email: 'ana@shpo.co' })).body;
  await owner.post(`/api/dian/documents/${data.dian_document_id}/send`);
  await mailed(owner, { email_status: 'SENT' });
  const other = { name: 'Luis', identification_number: '79123456', email: 'luis@shop.co' };
  // The number of a passport can begin with the digits of another customer's identity card.
  const passport = { ...other, identification_number: '52.123.456-7', document_type: '41' };
  // Refused are another person, a passport, the same customer without an address, and the address
  // that already has the mail.
  for (const client of [other, passport, customer, { ...customer, email: 'ana@shpo.co' }]) {
    expect((await invoiceTo(client)).status).toBe(409);
  }
  const addresses = ['<ana@shpo.co>'];
  for (const client of [
    { ...PAYLOAD.client, email: 'ana@shop.co' },
    { ...customer, identification_number: '52.123.456', email: 'ana@home.co' },
  ]) {
    const { status, body } = await invoiceTo(client);
    // The status is 201 although no new invoice exists: the id is that of the first one.
    expect([status, body.data?.dian_document_id]).toEqual([201, data.dian_document_id]);
    addresses.push(`<${client.email}>`);
    await expect.poll(() => mailServer.mails.map(({ to }) => to)).toEqual(addresses);
    // The next address is typed after this mail is recorded as sent, so two mails of one document
    // do not overlap.
    await mailed(owner, { email_status: 'SENT' });
  }
  await mailed(owner, { email_status: 'SENT', customer_name: 'Ana' });
  // Three mails went out, but the invoice was issued a single time and keeps its first customer.
  expect(billing.askedFor('/invoices')).toHaveLength(1);
});

test('an invoice that is accepted later is mailed then, and its status names missing files', async () => {
  const owner = await aMailingOwner({ invoice_email_attach_zip: true });
  // `SENT` means here that the billing service has the invoice but has not accepted it, so the
  // mail has to wait.
  invoiceAnswer.status = 'SENT';
  const { ask } = await sendTo(owner, CUSTOMER);
  // The invoice was sent with `send_email: false`, which a later change of the settings does not affect.
  await owner.put('/api/dian/configuration', { smtp_enabled: false });
  expect((await ask()).body.data).toMatchObject({ status: 'SENT', email_status: 'WAITING' });
  expect(mailServer.mails).toEqual([]);
  invoiceAnswer.status = 'ACCEPTED';
  await ask();
  // The mail leaves although its setting is now off. The answer of the billing service has no ZIP,
  // so the note names that file.
  await mailed(owner, { email_status: 'SENT', email_note: expect.stringContaining('archivos: ZIP.') });
});

test('an invoice keeps the files that came with it when a later answer has none', async () => {
  // Nothing accepts mail on this port, so the first attempt fails and the files must be kept for
  // the second.
  const owner = await aMailingOwner({ smtp_port: 1 });
  const { ask } = await sendTo(owner, CUSTOMER);
  await mailed(owner, { email_status: 'WAITING', email_note: expect.any(String) });
  await owner.put('/api/dian/configuration', { smtp_port: mailServer.port });
  // Copies the answer without its PDF, so the PDF in the mail can come only from the first answer.
  const { pdf_base64: _, ...state } = invoiceAnswer;
  billing.answers = (_, response) => response.end(JSON.stringify({ data: state }));
  await ask();
  await mailed(owner, { email_status: 'SENT', email_note: null });
  expect(decodeMail(mailServer.mails[0]?.content)).toContain('JVBERi0xLjQ');
});

test('a mail interrupted by the end of its server is sent again, and one that is being sent is not', async () => {
  const owner = await aMailingOwner({ smtp_port: 1 });
  const { id, ask } = await sendTo(owner, CUSTOMER);
  await mailed(owner, { email_status: 'WAITING', email_note: expect.any(String) });
  await owner.put('/api/dian/configuration', { smtp_port: mailServer.port });
  // Writes the state that a server leaves when it ends while sending, with a start time of choice
  // in the format of the business time.
  const beginAt = (time: number) =>
    DianDocument.update(
      { email_status: 'SENDING', email_started_at: formatBusinessDateTime(new Date(time)) },
      { dian_document_id: id },
    );
  // A mail begun a minute ago counts as still being sent, so the status request leaves it alone.
  await beginAt(Date.now() - 60_000);
  await ask();
  expect(await newest(owner)).toMatchObject({ email_status: 'SENDING' });
  // After an hour it counts as interrupted, and the list already shows it as waiting.
  await beginAt(Date.now() - 3_600_000);
  expect(await newest(owner)).toMatchObject({ email_status: 'WAITING' });
  // Both requests find a waiting mail, but just one may take it, or the customer would get two.
  await Promise.all([ask(), ask()]);
  await mailed(owner, { email_status: 'SENT' });
  expect(mailServer.mails).toHaveLength(1);
});

// `asked` tells whether the billing service mails instead. It does so for a shop that has not
// switched on its own mail, but not for a test document or a missing address.
test.each([
  { who: 'a customer without an address', client: WITHOUT_ADDRESS, asked: { send_email: false } },
  {
    who: 'a document of the habilitation',
    account: { environment: 'HABILITATION' },
    asked: { send_email: false },
  },
  {
    who: 'a shop that has not switched it on',
    account: { smtp_enabled: false },
    asked: { send_email: true },
  },
])('this server sends no mail for $who', async ({ client = CUSTOMER, account, asked }) => {
  const owner = await aMailingOwner(account);
  await sendTo(owner, client);
  // The state is null, not `WAITING`, so later status requests have nothing to send.
  expect(await newest(owner)).toMatchObject({ status: 'ACCEPTED', email_status: null, email_note: null });
  expect(billing.askedFor('/invoices')[0]?.body).toMatchObject(asked);
  expect(mailServer.mails).toEqual([]);
});

test('another company cannot send mail to a host in the network of the server', async () => {
  // The same kind of local address works for `host`, whose company is the first one. This owner
  // belongs to a new company.
  const stranger = await aMailingOwner({ smtp_host: 'localhost' }, await anOwner());
  // The invoice itself is accepted. The forbidden host holds back just its mail.
  await sendTo(stranger, CUSTOMER);
  const email_note = expect.stringContaining('en la red del servidor');
  await mailed(stranger, { email_status: 'WAITING', email_note });
  expect(mailServer.mails).toEqual([]);
});

test('a note must refer to an accepted invoice of its own company', async () => {
  const owner = await aMailingOwner();
  const { id } = await sendTo(owner, WITHOUT_ADDRESS);
  const payload = { ...REAL_PAYLOAD, client: CUSTOMER };
  // Created but not sent, so it has no acceptance that a note could refer to.
  const draft = (await createDocument(owner, { payload })).body.data.dian_document_id;
  const stranger = await aMailingOwner({}, await anOwner());
  const foreign = (await sendTo(stranger, WITHOUT_ADDRESS)).id;
  const note = { document_type: 'CREDIT_NOTE', payload };
  // A missing or unaccepted invoice gives 400. One of another company gives 404, as if it did not
  // exist.
  for (const [corrected_document_id, status] of [
    [undefined, 400],
    [draft, 400],
    [foreign, 404],
  ]) {
    expect((await createDocument(owner, { ...note, corrected_document_id })).status).toBe(status);
  }
  // The payload inside `note` replaces the one that `sendTo` builds, with the same customer in
  // both.
  await sendTo(owner, CUSTOMER, { ...note, corrected_document_id: id });
  expect(billing.askedFor('/credit-notes')[0]?.body).toMatchObject({
    // The billing service mails credit notes, as the templates of the shop are only for invoices.
    send_email: true,
    billing_reference: { number: 'SETP990000000', uuid: 'CUFE-<1>', issue_date: expect.stringMatching(/Z$/) },
  });
  const { data: list } = (await owner.get('/api/dian/documents')).body;
  // The state is null because this server does not mail the note, although the shop's own mail is
  // on.
  expect(list).toContainEqual(expect.objectContaining({ corrected_document_id: id, email_status: null }));
});
