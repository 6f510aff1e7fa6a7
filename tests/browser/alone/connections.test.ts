/*
 * Connects a company to invoicing, mail, a language model, a wallet and a scale, all played by
 * local mock servers, and checks what reaches each of them. The servers start while the module
 * loads, since their addresses and ports go into the environment before the test runs. The billing
 * steps form a chain: issuer data, certificate and an authorized test invoice come first, then
 * production, and the credit note needs the invoice sent there. The last part skips the browser
 * and calls the API directly.
 */
import { once } from 'node:events';
import { type AddressInfo, createServer } from 'node:net';
import type { Page } from 'playwright-core';
import { afterAll, expect, test } from 'vitest';
import { MeasurementUnit } from '../../../server/model/catalog/measurementUnit.ts';
import { aBillingService } from '../../support/billingService.ts';
import { searchAndChoose } from '../../support/browser.ts';
import { certificate, password } from '../../support/certificate.ts';
import { aLanguageModel } from '../../support/languageModel.ts';
import { aMailServer } from '../../support/mailServer.ts';
import { aPdf } from '../../support/pdf.ts';
import { anOwner, send } from '../../support/server.ts';
import { visit } from '../../support/visit.ts';
import { aWallet } from '../../support/wallet.ts';

/** Mock servers of all external services and devices. */
const billing = await aBillingService();
const model = await aLanguageModel();
const mail = await aMailServer();
const wallet = await aWallet();
/**
 * Answers each connection with one reading and hangs up. Port 0 lets the system choose a free
 * port, so parallel runs do not collide.
 */
const scale = createServer(socket => socket.end('Peso: 2,345 kg\r\n')).listen(0, '127.0.0.1');
// The port is unknown until the server listens, and connectScale reads it from the address.
await once(scale, 'listening');
// Open servers would otherwise keep their ports and could hold up the end of the process.
afterAll(() => {
  for (const outside of [billing, model, mail, wallet, scale]) outside.close();
});

// The environment holds strings alone, hence the conversion of the port. These values must be set
// before the server handles a request that uses them.
Object.assign(process.env, {
  DIAN_BILLING_API_URL: billing.url,
  DIAN_BILLING_ADMIN_KEY: 'admin-key',
  OPENAI_BASE_URL: model.url,
  SMTP_HOST: '127.0.0.1',
  SMTP_PORT: String(mail.port),
  SMTP_USER: 'shop@vantiro.co',
  SMTP_PASS: mail.password,
  LUMIDORA_ANDROID_DOWNLOAD_URL: 'https://example.co/app.apk',
  LUMIDORA_ANDROID_MIN_CLIENT_VERSION: '9.0.0',
  NEQUI_AUTH_URL: `${wallet.url}/token`,
  NEQUI_API_BASE_URL: wallet.url,
  NEQUI_CLIENT_ID: 'shop',
  NEQUI_CLIENT_SECRET: 'secret',
  NEQUI_API_KEY: 'key',
});

/**
 * The last match is the one in an open dialog when the page behind it has a button of the same
 * name, as with the button that sends a document.
 */
const press = (page: Page, name: string) => page.getByRole('button', { name, exact: true }).last().click();
const fill = (page: Page, label: string, text: string) =>
  page.getByLabel(label, { exact: true }).last().fill(text);
const openTab = (page: Page, name: string | RegExp) => page.getByRole('tab', { name }).click();

/** Fills in the issuer data that the owner gets from the tax authority. */
async function fillIssuer(page: Page) {
  await fill(page, 'NIT emisor', '900123456');
  await fill(page, 'DV', '7');
  await fill(page, 'Correo de facturacion', 'facturas@shop.co');
  await fill(page, 'Direccion fiscal', 'Calle 45 # 13-20');
  // A text field until the municipalities have been read.
  await page.getByRole('combobox', { name: 'Municipio DIAN' }).selectOption('05001');
  await page.getByRole('button', { name: /Software ID/ }).click();
  await fill(page, 'Software ID', 'soft-1');
  await fill(page, 'Software PIN', '75315');
  await fill(page, 'Test set ID', 'set-1');
  await press(page, 'Aplicar datos DIAN');
  await page.getByRole('button', { name: /Clave tecnica/ }).click();
  await fill(page, 'Clave tecnica', 'fc8eac422eba16e2');
}

async function sendFirstInvoice(page: Page) {
  await page.getByRole('button', { name: /Certificado digital/ }).click();
  await press(page, 'Gestionar certificado');
  const dialog = page.getByRole('dialog');
  // The certificate is handed over from memory, so no file has to exist on the disk.
  await dialog.getByLabel('Archivo').setInputFiles({ name: 'firma.p12', mimeType: '', buffer: certificate });
  await dialog.getByLabel('Contrasena').fill(password);
  await press(page, 'Cargar certificado');
  // The tabs behind the dialog can be clicked once it is gone, which also shows that the
  // certificate was accepted.
  await dialog.waitFor({ state: 'hidden' });
  await openTab(page, /Pruebas/);
  await press(page, 'Crear prueba');
  await page.getByText('Documento creado').waitFor();
  await openTab(page, /Enviadas/);
  // No confirmation is expected here, because the company is not yet in production. Later
  // documents go through sendDocument, which handles the dialog.
  await press(page, 'Enviar a DIAN');
  await page.getByText('Habilitacion autorizada').waitFor();
}

/** Sends a document. In production, a dialog asks for confirmation. */
async function sendDocument(page: Page, number: string, confirmation: string) {
  await openTab(page, /Enviadas/);
  // Finds the button by its row, since several documents are listed. The press at the end then
  // hits the dialog's button of the same name.
  await page.getByRole('row', { name: number }).getByRole('button', { name: 'Enviar a DIAN' }).click();
  await page.getByRole('dialog').getByText(confirmation).waitFor();
  await press(page, 'Enviar a DIAN');
}

/** Switches to production and sends invoices by the shop's own mail server. */
async function mailInvoices(page: Page) {
  await openTab(page, 'Correo');
  await page.getByLabel('Activar envio SMTP').check();
  await fill(page, 'Host SMTP', '127.0.0.1');
  await fill(page, 'Puerto', String(mail.port));
  await page.getByLabel('SSL / TLS').uncheck();
  await fill(page, 'Usuario SMTP', 'facturas@shop.co');
  await fill(page, 'Clave SMTP', mail.password);
  await press(page, 'Guardar');
  await page.getByText('Configuracion guardada').waitFor();
  await press(page, 'Ajustes avanzados');
  await openTab(page, /Software/);
  // From here on, sending asks for confirmation, so this must come after sendFirstInvoice.
  await page.getByLabel('Ambiente', { exact: true }).selectOption('PRODUCTION');
  await openTab(page, /Pruebas/);
  await press(page, 'Editar payload');
  const payload = page.getByRole('dialog').getByRole('textbox');
  const sample = await payload.inputValue();
  // Edits the sample as text, and each replace changes the first occurrence alone. If the sample
  // no longer had the empty email field, nothing would be replaced, and the wait for the sent mail
  // below would time out.
  await payload.fill(sample.replace('"email": ""', '"email": "ana@shop.co"').replace('Producto POS', 'Pan'));
  await press(page, 'Crear prueba');
  await page.getByRole('dialog').waitFor({ state: 'hidden' });
  await sendDocument(page, 'SETP990000001', 'Factura SETP990000001 para Consumidor final por $ 11.900.');
  // Looks at visible elements alone, so a hidden copy of the text cannot be the one waited for.
  await page.getByText('Correo enviado.').filter({ visible: true }).waitFor();
}

async function correctInvoice(page: Page) {
  await openTab(page, /Pruebas/);
  await page.getByLabel('Tipo').selectOption('CREDIT_NOTE');
  // Refers to the invoice sent by mailInvoices, so that function has to run first.
  await searchAndChoose(page, 'Factura que corrige', 'SETP990000001');
  await press(page, 'Crear prueba');
  await sendDocument(page, 'SETP990000002', 'Nota credito SETP990000002');
  // Polls, because sendDocument returns right after the click, when the request may still be on
  // its way.
  await expect.poll(() => billing.askedFor('/credit-notes')).toHaveLength(1);
}

async function connectScale(page: Page) {
  await openTab(page, 'Gestionar Conexiones');
  await openTab(page, 'Balanzas y peso');
  await press(page, 'Agregar conector');
  await fill(page, 'Nombre', 'Mostrador');
  await fill(page, 'Puerto', String((scale.address() as AddressInfo).port));
  await press(page, 'Guardar');
  await page.getByRole('dialog').waitFor({ state: 'hidden' });
  await press(page, 'Probar lectura');
  // The mock scale sends the weight with a label in front and a line break behind, and the page
  // must show the bare reading.
  await page.getByText('2,345 kg').first().waitFor();
}

test('the owner connects the company with all external services and devices, and the server uses each', async () => {
  const owner = await anOwner();
  const { company_id } = owner.user;
  await MeasurementUnit.create({ company_id, code: 'kg', name: 'Kilogramo', symbol: 'kg', family: 'weight' });
  const page = await visit('/organization-settings', { person: owner });
  await fill(page, 'Nombre de la Empresa *', 'Panadería Sol');
  await press(page, 'Guardar Cambios');
  await page.getByText('Empresa actualizada').first().waitFor();
  await openTab(page, 'Configuración Adicional');
  await fill(page, 'OPEN AI API KEY', 'sk-of-the-company');
  await press(page, 'Guardar Cambios');
  await page.getByText('¡Configuraciones adicionales guardadas exitosamente!').waitFor();

  await openTab(page, 'Facturación');
  await fillIssuer(page);
  await sendFirstInvoice(page);
  await mailInvoices(page);
  // Two invoices in all: the first test, whose content does not matter here, and the one from
  // production. The second tells the billing service not to send mail, because the shop's own mail
  // server does that.
  expect(billing.askedFor('/invoices')).toMatchObject([{}, { body: { send_email: false } }]);
  expect(mail.mails).toMatchObject([{ to: '<ana@shop.co>' }]);
  await correctInvoice(page);
  expect(billing.askedFor('/credit-notes')[0]?.body.billing_reference).toMatchObject({
    number: 'SETP990000001',
  });
  await connectScale(page);

  // Sets the model's answer before the request that will need it.
  model.says = { company: { name: 'Panadería Sol S.A.S.' } };
  const documents = new FormData();
  const texts = {
    rut: 'Registro Unico Tributario de Panaderia Sol S.A.S. con NIT 900123456 y domicilio en Cali',
    dian: 'Informacion del software Nombre Vantiro Pin 75315 Prefijo SETP Numero Resolucion 18760000001',
  };
  for (const [name, text] of Object.entries(texts)) {
    // Both files go under the same field name, so the server receives them as one list.
    documents.append('documents', new File([aPdf(text)], `${name}.pdf`, { type: 'application/pdf' }));
  }
  const read = await owner.post('/api/company-documents/auto-fill', documents);
  expect(read.body).toMatchObject({ success: true, company: { name: 'Panadería Sol S.A.S.' } });
  // Shows that the key typed on the settings page was saved and is the one used for the call to
  // the model.
  expect(model.asked[0]?.key).toBe('sk-of-the-company');

  const getStatusPaymentRS = { status: '35', trnId: 'T-1' };
  // Replaces the wallet's answer to a status request. Its transaction id is the reference that the
  // next call asks about.
  wallet.status = wallet.json({ ResponseMessage: { ResponseBody: { any: { getStatusPaymentRS } } } });
  const paid = await owner.post('/api/nequi/payments/validate', { reference: 'T-1', amount: 5000 });
  expect(paid.body).toMatchObject({ success: true });

  const fields = [{ label: 'Piso limpio', type: 'check' }];
  const checklist = await owner.post('/api/checklist-templates', { title: 'Apertura', fields });
  expect(checklist.status).toBe(201);

  // The client reports 1.0.0 and the environment demands at least 9.0.0, so an update is required.
  // This request and the next are sent without the owner's session.
  const client = await send('GET', '/api/app-version?platform=android&clientVersion=1.0.0');
  expect(client.body.data).toMatchObject({ updateRequired: true });
  await send('POST', '/api/download-links/email', { body: { email: 'luz@shop.co', platform: 'android' } });
  // The mock mailbox keeps earlier mail, so the invoice sent to the customer is still in first
  // place.
  expect(mail.mails).toMatchObject([{ to: '<ana@shop.co>' }, { to: '<luz@shop.co>' }]);
});
