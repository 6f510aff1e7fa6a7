import { expect } from 'vitest';
import { sampleTestInvoicePayload as PAYLOAD } from '../../shared/sampleInvoice.ts';
import { certificate, password } from './certificate.ts';
import type { Person } from './server.ts';
import { anOpenShop, type OpenShop } from './shop.ts';

export { PAYLOAD };

/** Like the sample, but over other goods: production refuses those of the sample. */
export const REAL_PAYLOAD = { ...PAYLOAD, items: PAYLOAD.items.map(item => ({ ...item, name: 'Arroz' })) };

/** Complete configuration of a company for electronic invoices, in the test environment of the tax authority. */
export const SETUP = {
  identification_number: '900123456',
  dv: '7',
  email: 'facturas@shop.co',
  address: 'Calle 1',
  municipality_code: '05001',
  department_code: '05',
  tax_regime: 'O-13',
  postal_code: '050001',
  environment: 'HABILITATION',
  software_id: 'soft-1',
  software_pin: '75315',
  test_set_id: 'set-1',
  technical_key: 'fc8eac422eba16e22ffd8c6f94b3f40a',
  numbering_prefix: 'SETP',
  last_number: 989999999,
  numbering_from: 990000000,
  numbering_to: 995000000,
  resolution_number: '18760000001',
  resolution_date: '2019-01-19',
  resolution_from: '2019-01-19',
  resolution_to: '2030-01-19',
  smtp_host: 'mail.shop.co',
  smtp_secure: false,
};

/** Uploads the company's signing certificate, by default a valid one. */
export const uploadCertificate = (owner: Person, fields: { file?: Buffer; password?: string } = {}) => {
  const form = new FormData();
  form.set('certificate', new File([new Uint8Array(fields.file ?? certificate)], 'firma.p12'));
  form.set('password', fields.password ?? password);
  form.set('company_id', String(owner.user.company_id));
  return owner.post('/api/dian/certificate', form);
};

/** Configures electronic invoices for the owner's company, with a certificate. */
export async function setUpInvoicing(owner: Person) {
  const saved = await owner.put('/api/dian/configuration', SETUP);
  expect(saved.status).toBe(200);
  expect(await uploadCertificate(owner)).toMatchObject({
    status: 200,
    body: { data: { has_certificate: true } },
  });
}

/** Creates an electronic document, by default a signed sample invoice. `more` adds to the request or replaces parts. */
export const createDocument = (owner: Person, more: object = {}) =>
  owner.post('/api/dian/documents', {
    document_type: 'INVOICE',
    payload: PAYLOAD,
    auto_sign: true,
    company_id: owner.user.company_id,
    ...more,
  });

/**
 * A shop that is set up for electronic invoices, with one sale. `invoiceNextClient` invoices the sale, each time for
 * another client.
 */
export async function aSaleToInvoice(detailsOf: (shop: OpenShop) => object = () => ({})) {
  const shop = await anOpenShop({ products: [{}, { name: 'Pan' }] });
  await setUpInvoicing(shop.owner);
  const { sale_id } = (await shop.sell(shop.products[0] ?? 0, 1, detailsOf(shop))).body.data.sale;
  let clients = 0;
  const invoiceNextClient = () => {
    clients += 1;
    const client = { name: `Cliente ${clients}`, identification_number: String(clients) };
    return shop.owner.post(`/api/dian/documents/from-sale/${sale_id}`, { payload: { client } });
  };
  return { ...shop, sale_id, invoiceNextClient };
}
