/*
 * Tests the connector for electronic invoices against a fake billing service that runs beside the
 * server and records each request it gets. Company, software, resolution and certificate are saved
 * first, and once they are complete an invoice can be sent. The tests compare the server's replies
 * with the recorded requests, above all to show that neither a company nor an invoice is made
 * twice. The fake is shared by all tests, so its connection is renewed before each one, and hooks
 * that spoil its answers are removed before the request is repeated.
 */
import type { ServerResponse } from 'node:http';
import { afterAll, beforeEach, expect, test, vi } from 'vitest';
import { db } from '../../server/lib/database.ts';
import { Company } from '../../server/model/access/company.ts';
import { User } from '../../server/model/access/user.ts';
import { bootstrapDatabase } from '../../server/services/databaseBootstrap.ts';
import { aBillingService } from '../support/billingService.ts';
import { certificate, password } from '../support/certificate.ts';
import { aColleague, anOwner, send } from '../support/server.ts';

const billing = await aBillingService();
afterAll(billing.close);

beforeEach(() => {
  billing.connect();
  // The address ends in a slash on purpose of the checks below: the recorded paths begin with a
  // single one, so the server has to join both parts without doubling it. Setting it here also
  // undoes the addresses that one test replaces.
  process.env.DIAN_BILLING_API_URL = `${billing.url}/`;
});

/**
 * Method and path of the requests so far, in the order in which the service received them.
 */
const calls = () => billing.asked.map(({ call }) => call);

/**
 * The municipality comes with its label. The server is expected to keep `05001` and to derive the
 * department `05` from its first two digits. The environment id `1` is reported back as
 * PRODUCTION.
 */
const PROFILE = {
  name: 'Panadería Sol',
  identification_number: '900123456',
  dv: '7',
  municipality_id: '05001 - Medellin',
  type_environment_id: '1',
};
const SOFTWARE = { identifier: 'soft-1', pin: '75315', technical_key: 'fc8eac42', test_set_id: 'set-1' };
/**
 * The invoice FE-12 used below has this prefix, and its number lies within the range from 1 to
 * 500. One bound is a number and the other a string, so both forms have to be accepted.
 */
const RESOLUTION = { resolution: '18760000001', prefix: 'FE', from: 1, to: '500', date_from: '2026-01-19' };

/**
 * Fields passed by a caller replace the default pair as a whole, which is how a form without a
 * certificate or without a password is made.
 */
function aCertificateForm(fields: object = { certificate, password }) {
  const form = new FormData();
  for (const [name, value] of Object.entries(fields)) {
    // The certificate travels as an uploaded file, while other fields are sent as plain text.
    form.set(name, name === 'certificate' ? new File([value], 'firma.p12') : value);
  }
  return form;
}

/** An owner whose company is set up for electronic invoices. */
async function anIssuer() {
  const owner = await anOwner();
  await owner.post('/api/company', PROFILE);
  await owner.post('/api/software', SOFTWARE);
  await owner.post('/api/resolution', RESOLUTION);
  const { status } = await owner.post('/api/invoicing-api/certificate', aCertificateForm());
  // Checked here because tests that send invoices rely on a complete setup, and a failure would
  // otherwise surface far from its cause.
  expect(status).toBe(200);
  // Forgets the requests of the setup, so tests can count from zero.
  billing.asked = [];
  return owner;
}

/**
 * A complete invoice with loosely typed values: the quantity is a string and the line id a number.
 * It has no tax or discount, so the defaults show in the request that is sent on.
 */
const INVOICE = {
  number: 'FE-12',
  date: '2026-03-10',
  time: '22:30:00',
  customer: { name: 'Ana', identification_number: '52', email: 'ana@shop.co', city_id: '11001' },
  invoice_lines: [{ id: 7, title: 'Pan', invoiced_quantity: '2', unit_price: 500 }],
};

test('the first save makes the company at the billing service, and the next ones bring it up to date', async () => {
  const owner = await anOwner();
  const { status, body } = await owner.post('/api/company', PROFILE);
  expect([status, body.success, body.remoteCompany.company]).toEqual([200, true, body.data]);
  expect(body.data).toMatchObject({
    id: 71,
    municipality_id: '05001',
    dian: { company_id: 71, key_prefix: 'comp', environment: 'PRODUCTION', last_error: null },
  });
  // The key that the service issues for the company must stay on the server and not reach the
  // browser.
  expect(JSON.stringify(body)).not.toContain('company-key');
  // The company is created first, because the request for its credentials needs the id 71 from
  // that response.
  expect(calls()).toEqual(['POST /api/admin/companies', 'POST /api/admin/companies/71/api-credentials']);
  expect(billing.asked[0]).toMatchObject({
    key: 'admin-key',
    body: { name: 'Panadería Sol', dian_configuration: { department_code: '05', country_code: 'CO' } },
  });

  // Cleared so that the next list holds only what the second save causes.
  billing.asked = [];
  const software = await owner.post('/api/software', SOFTWARE);
  expect(software.body).toMatchObject({ pin: '75315', test_set_id: 'set-1', last_error: null });
  // The company already has an id at the service, so it is updated instead of created. The
  // configuration is then sent with the company's own key rather than the admin key.
  expect(calls()).toEqual(['PUT /api/admin/companies/71', 'PUT /api/dian/companies/71/configuration']);
  expect(billing.asked[1]).toMatchObject({ key: 'company-key', body: { software_pin: '75315' } });
  const { body: me } = await owner.get('/api/invoicing-api/me');
  expect(me.remote).toEqual({ account: 'Tienda' });
});

test('an invalid company profile is refused before the billing service is called', async () => {
  const owner = await anOwner();
  expect(await owner.post('/api/company', { ...PROFILE, email: 'sol' })).toMatchObject({
    status: 400,
    body: { message: 'Validation failed: email must be an e-mail address' },
  });
  // Validation has to come before any remote call, so a refused profile leaves no trace at the
  // service.
  expect(billing.asked).toEqual([]);
});

test('two first saves at once make one company at the billing service', async () => {
  const owner = await anOwner();
  // Both requests start while the company is still unknown to the service, so the server must make
  // one wait for the other or notice its work.
  await Promise.all([owner.post('/api/company', PROFILE), owner.post('/api/company', PROFILE)]);
  expect(calls().filter(call => call === 'POST /api/admin/companies')).toHaveLength(1);
});

test('two simultaneous first saves create one company for a user without one, and the server can restart', async () => {
  const owner = await anOwner();
  const { user_id } = owner.user;
  // Points the user at a company id that has no row, which puts the account in the state of a user
  // without a company.
  await User.update({ company_id: 99_999 }, { user_id });
  expect((await owner.get('/api/invoicing-api/me')).body).toEqual({});
  expect((await owner.get('/api/invoicing-api/validate-ready')).body.message).toBe(
    'Primero registra la empresa.',
  );
  const before = await Company.count();
  await Promise.all([owner.post('/api/company', PROFILE), owner.post('/api/company', PROFILE)]);
  // The two saves must agree on one new row, so the count grows by exactly one.
  expect(await Company.count()).toBe(before + 1);
  // Runs the startup work again on the resulting data. The test fails if it throws.
  await bootstrapDatabase();
});

test('a partial save keeps the environment and the technical key, and secrets are stored encrypted', async () => {
  const owner = await anIssuer();
  // Sends only the phone. The environment from the first save must survive, as a default in its
  // place would move the company out of PRODUCTION.
  await owner.post('/api/company', { phone: '300' });
  const { body } = await owner.post('/api/software', { identifier: 'soft-2', pin: '1' });
  // The omitted fields are treated differently: the technical key keeps its old value, while the
  // test set becomes empty.
  expect(body).toMatchObject({ id: 'soft-2', technical_key: 'fc8eac42', test_set_id: '' });
  const { company_id } = owner.user;
  expect(await Company.findByKey(company_id)).toMatchObject({ dian_environment: 'PRODUCTION', phone: '300' });
  // Reads the columns with plain SQL, so the values are seen as they are stored.
  const [stored] = await db.select<object>(
    'SELECT software_pin, technical_key, dian_api_key FROM companies WHERE company_id = ?',
    [company_id],
  );
  for (const value of Object.values(stored ?? {})) expect(value).toMatch(/^enc:/);
});

test.each([
  { trouble: 'is away', settings: { DIAN_BILLING_API_URL: 'http://127.0.0.1:1' }, error: /no respondió/ },
  { trouble: 'has no address', settings: { DIAN_BILLING_API_URL: '' }, error: /DIAN_BILLING_API_URL/ },
  { trouble: 'has no key', settings: { DIAN_BILLING_ADMIN_KEY: '' }, error: /DIAN_BILLING_ADMIN_KEY/ },
])('a company can be saved although the billing service $trouble, and the response says why', async given => {
  // Applied after the common preparation, so these settings win. An empty value has to count as a
  // missing one.
  Object.assign(process.env, given.settings);
  const owner = await anOwner();
  const { status, body } = await owner.post('/api/company', PROFILE);
  // The local save succeeds despite the trouble. The reason is told in `last_error` and not
  // through the status.
  expect([status, body.data.name]).toEqual([200, 'Panadería Sol']);
  expect(body.data.dian).toMatchObject({ ready: false, last_error: expect.stringMatching(given.error) });
  const software = await owner.post('/api/software', SOFTWARE);
  expect(software.body).toMatchObject({
    id: 'soft-1',
    ready: false,
    last_error: expect.stringMatching(given.error),
  });
});

test('an invoice is refused with the list of what the company still lacks', async () => {
  // All steps but the certificate are done, so the list of missing things must have exactly one
  // entry.
  const owner = await anOwner();
  await owner.post('/api/company', PROFILE);
  await owner.post('/api/software', SOFTWARE);
  await owner.post('/api/resolution', RESOLUTION);
  const { status, body } = await owner.post('/api/invoicing-api/sendInvoice', INVOICE);
  expect([status, body.message]).toEqual([400, 'No puedes facturar aun. Faltan: certificado P12']);
  expect(body.details).toEqual({
    ready: false,
    environment: 'PRODUCTION',
    missing: ['certificado P12'],
  });
});

test('an invoice has the date of the shop, and repeated requests send it once', async () => {
  const owner = await anIssuer();
  const press = () => owner.post('/api/invoicing-api/sendInvoice', INVOICE);
  // Two presses overlap and a third follows after both have ended, which covers a request still in
  // progress as well as a finished one.
  const replies = await Promise.all([press(), press()]);
  replies.push(await press());
  for (const { status, body } of replies) {
    expect([status, body.data.data.status]).toEqual([200, 'ACCEPTED']);
  }
  // All three replies report an accepted invoice, yet the service may have received only one.
  const [sent, ...others] = billing.askedFor('/invoices');
  expect(others).toEqual([]);
  // The shop's 22:30 on March 10 is five hours behind UTC, which gives 03:30 on March 11. The
  // string quantity becomes the number 2, the line id becomes the sku `7`, and the city 11001
  // yields the department 11.
  expect(sent?.body).toEqual({
    number: 12,
    prefix: 'FE',
    issue_date: '2026-03-11T03:30:00.000Z',
    auto_sign: true,
    auto_send: true,
    send_email: true,
    email: { to: 'ana@shop.co' },
    payment_means_code: '10',
    client: {
      name: 'Ana',
      business_name: 'Ana',
      identification_number: '52',
      document_type: '31',
      organization_type: '2',
      tax_regime: 'R-99-PN',
      email: 'ana@shop.co',
      municipality_code: '11001',
      department_code: '11',
    },
    items: [
      {
        sku: '7',
        name: 'Pan',
        quantity: 2,
        unit_price: 500,
        discount: 0,
        tax_rate: 0,
        tax_code: '01',
        tax_name: 'IVA',
      },
    ],
  });
  // The same number with another date is not a repetition but a different invoice, so it is
  // refused instead of being answered with the stored result.
  const other = await owner.post('/api/invoicing-api/sendInvoice', { ...INVOICE, date: '2026-03-11' });
  expect([other.status, other.body.message]).toEqual([409, 'El número 12 ya es de otra factura.']);
});

/** Replaces the request timeout: aborting it ends the server's wait for a response. */
let answerTimeout: AbortController;

test.each([
  { answer: 'lost', number: 'FE-13', spoils: (response: ServerResponse) => response.destroy(), status: 500 },
  {
    answer: 'lost',
    number: undefined,
    // Without a number there is nothing obvious to match, yet the second press must still be
    // recognised as the same invoice.
    spoils: (response: ServerResponse) => response.destroy(),
    status: 500,
  },
  { answer: 'late', number: 'FE-14', spoils: () => answerTimeout.abort(), status: 500 },
  { answer: 'broken', number: 'FE-15', spoils: (r: ServerResponse) => r.end('<html>'), status: 502 },
  { answer: 'failing', number: 'FE-16', spoils: (r: ServerResponse) => r.writeHead(503).end(), status: 503 },
  { answer: 'foreign', number: 'FE-17', spoils: (r: ServerResponse) => r.writeHead(404).end(), status: 404 },
])(
  'after a $answer response, the status of the invoice is requested instead of sending it again',
  async ({ number, spoils, status }) => {
    const owner = await anIssuer();
    const press = () => owner.post('/api/invoicing-api/sendInvoice', { ...INVOICE, number });
    // The answer is spoiled after the service has dealt with the request, so the invoice exists
    // there while the server cannot know it.
    billing.replyAfterProcessing = spoils;
    // An aborted controller cannot be used again, so each case gets a new one.
    answerTimeout = new AbortController();
    // The server runs in this process and receives the replaced signal, so the late case can end
    // the wait at once instead of waiting for the real limit.
    const limit = vi.spyOn(AbortSignal, 'timeout').mockReturnValue(answerTimeout.signal);
    expect((await press()).status).toBe(status);
    // Restored before the second press, because in the late case the replaced signal is already
    // aborted and would end the new request immediately.
    limit.mockRestore();
    billing.replyAfterProcessing = undefined;
    expect(await press()).toMatchObject({ status: 200, body: { data: { data: { status: 'ACCEPTED' } } } });
    // The second press learns the status in another way. One request to the invoice path in total
    // shows that nothing was sent twice.
    expect(billing.askedFor('/invoices')).toHaveLength(1);
  },
);

// A 422 concerns the invoice and is passed on with its details. A 401 concerns the server's own
// access to the service and becomes 502, since this API answers 401 to requests without a login.
test.each([
  { answer: 422, status: 422, message: 'El NIT no existe', details: { message: 'El NIT no existe' } },
  { answer: 401, status: 502, message: 'El NIT no existe', details: null },
])('a refusal with $answer is answered with $status, and frees the number', async given => {
  const owner = await anIssuer();
  billing.answers = (_, response) =>
    response.writeHead(given.answer).end(JSON.stringify({ message: given.message }));
  const refused = await owner.post('/api/invoicing-api/sendInvoice', INVOICE);
  const { message, details } = given;
  expect(refused).toMatchObject({ status: given.status, body: { success: false, message, details } });
  billing.answers = undefined;
  // The number stays the same while the customer differs. Had the refused attempt kept the number,
  // this would end in a conflict like the one for a changed date.
  const corrected = { ...INVOICE, customer: { ...INVOICE.customer, identification_number: '53' } };
  expect((await owner.post('/api/invoicing-api/sendInvoice', corrected)).status).toBe(200);
});

// One row has a quantity of zero, the other a month and a day that do not exist. Both are stopped
// before the service hears of them.
test.each([
  { change: { invoice_lines: [{ quantity: 0 }] }, message: /cantidad/ },
  { change: { date: '2026-13-40' }, message: /fecha/ },
])('an invoice with $change is refused before it is sent', async ({ change, message }) => {
  const owner = await anIssuer();
  const { status, body } = await owner.post('/api/invoicing-api/sendInvoice', { ...INVOICE, ...change });
  expect([status, body.message]).toEqual([400, expect.stringMatching(message)]);
  expect(billing.asked).toEqual([]);
});

test.each([
  { fields: { password: 'x' }, message: 'Debes adjuntar el certificado P12.' },
  { fields: { certificate: 'p12' }, message: 'Debes enviar la clave del certificado P12.' },
])('a certificate form with $fields is refused', async ({ fields, message }) => {
  const owner = await anOwner();
  const form = aCertificateForm(fields as never);
  expect(await owner.post('/api/invoicing-api/certificate', form)).toMatchObject({
    status: 400,
    body: { message },
  });
});

test('only users with permission for the settings can use the connector', async () => {
  const owner = await anOwner();
  const cashier = await aColleague(owner, 'cashier');
  const reading = ['invoicing-api/me', 'invoicing-api/validate-ready', 'software', 'resolution'];
  const writing = [
    'invoicing-api/certificate',
    'invoicing-api/sendInvoice',
    'company',
    'software',
    'resolution',
  ];
  for (const path of reading) expect((await cashier.get(`/api/${path}`)).status, path).toBe(403);
  for (const path of writing) {
    // The body is empty and would fail validation, so a 403 shows that permission is checked
    // first.
    expect((await cashier.post(`/api/${path}`, {})).status, path).toBe(403);
    // The same request without a login gets 401, which keeps a missing login apart from a missing
    // permission.
    expect((await send('POST', `/api/${path}`, { body: {} })).status, path).toBe(401);
  }
});
