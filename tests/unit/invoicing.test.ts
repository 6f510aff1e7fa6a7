/*
 * Checks the helpers of the invoicing settings: which errors of an electronic document are shown,
 * how the subject and body of its e-mail are filled in, and how entries of municipality catalogues
 * are unified. The inputs vary in shape, as answers and catalogues do, and the results must have
 * one fixed form.
 */
import { expect, test } from 'vitest';
import { normalizeDivipolaList } from '../../client/settings/invoicing/divipola.ts';
import { type DianDocument, visibleDocumentErrors } from '../../client/settings/invoicing/documents.ts';
import {
  renderInvoiceEmailSubject,
  renderInvoiceEmailTemplate,
} from '../../client/settings/invoicing/emailTemplate.ts';

// Repeated and empty errors are dropped, and at most five remain. Messages in the answer take
// precedence over its other fields, which are listed only when a failed document has no message. A
// pending document shows no errors, even if its answer has a message.
test.each([
  [{ validation_errors: ['Falta el NIT', 'Falta el NIT', ''] }, ['Falta el NIT']],
  [{ validation_errors: [], dian_response: 'Rechazado' }, []],
  [
    { status: 'REJECTED', dian_response: { errors: [{ message: 'Regla FAJ43b' }], status_code: 99 } },
    ['Regla FAJ43b'],
  ],
  [
    { status: 'ERROR', dian_response: { success: true, status_code: 99, detail: {}, is_valid: false } },
    ['status_code: 99', 'is_valid: false'],
  ],
  [{ status: 'PENDING', dian_response: { success: true, data: { status: 'PENDING' } } }, []],
  [{ status: 'PENDING', dian_response: { message: 'Documento recibido' } }, []],
  [{ validation_errors: [1, 2, 3, 4, 5, 6, 7] }, ['1', '2', '3', '4', '5']],
])('for %j the visible errors are %j', (answer, texts) => {
  expect(visibleDocumentErrors(answer as unknown as DianDocument)).toEqual(texts);
});

test('a name or an address in the e-mail of an invoice adds nothing to its HTML', () => {
  const form = {
    smtp_from_name: '<script>alert(1)</script> & {{logo}}',
    invoice_email_logo_url: ' https://tienda.co/logo.png" onerror="alert(1) ',
  };
  const html = renderInvoiceEmailTemplate('<p>{{company_name}} {{unknown}}</p>', form);
  expect(html).toContain('&lt;script&gt;alert(1)&lt;/script&gt; &amp; <div');
  // The quotation marks of the address are escaped, so `onerror` stays inside the value of `src`
  // instead of becoming an attribute. The spaces around the address are gone.
  expect(html).toContain('src="https://tienda.co/logo.png&quot; onerror=&quot;alert(1)"');
  expect(html).toContain('{{unknown}}');
  expect(renderInvoiceEmailTemplate('{{logo}}', { invoice_email_logo_url: '  ' })).toBe('');
});

test('the subject of the e-mail is one line of plain text', () => {
  const form = { smtp_from_name: 'Pan & Sol\r\nBcc: otro@shop.co' };
  // The `&` stays as it is because a subject is not HTML. The line breaks become spaces, so "Bcc:"
  // cannot start a header of its own, and `{{logo}}` leaves nothing.
  expect(renderInvoiceEmailSubject('{{invoice_number}} de\n{{company_name}}{{logo}}', form)).toBe(
    'FE-000001 de Pan & Sol Bcc: otro@shop.co',
  );
});

test('entries of both public catalogues get complete codes, and incomplete ones are left out', () => {
  const medellin = { department_code: '05', municipality_code: '05001', municipality_name: 'MEDELLÍN' };
  const leticia = { department_code: '91', municipality_code: '91001', municipality_name: 'LETICIA' };
  const entries = normalizeDivipolaList([
    { COD_DPTO: '91', NOM_DPTO: 'AMAZONAS', COD_MPIO: '91001', NOM_MPIO: ' LETICIA ' },
    { cod_dpto: 5, dpto: 'ANTIOQUIA', cod_mpio: 5001, nom_mpio: 'MEDELLÍN' },
    { cod_dpto: 8, dpto: 'ATLÁNTICO', cod_mpio: 8001, nom_mpio: '' },
  ]);
  // Numeric codes lose their leading zeros, so 5 is filled up to "05" and 5001 to "05001". The
  // result is sorted by code: Medellín comes first although it was listed second. The entry
  // without a name is missing.
  expect(entries).toMatchObject([medellin, leticia]);
  expect(entries).toHaveLength(2);
});
