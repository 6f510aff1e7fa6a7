/*
 * Uploads PDFs and a picture to three reading routes as a signed-in owner, then checks the reply
 * and what the language model was asked. The tests share one local `model`: a test sets `says`,
 * the reply of the model, or `answers`, a function that writes the raw response, before its
 * request, and reads `asked` afterwards. The hook before each test undoes those changes, restores
 * the environment and signs in a new owner. Files pass through `form` and one of three request
 * helpers, which put the HTTP status beside the fields of the body.
 */
import { afterAll, beforeEach, expect, test } from 'vitest';
import { aLanguageModel } from '../support/languageModel.ts';
import { aPdf, pdfOf } from '../support/pdf.ts';
import { countServedDuring } from '../support/servedMeanwhile.ts';
import { anOwner, type Person } from '../support/server.ts';

const model = await aLanguageModel();
afterAll(model.close);

let owner: Person;
beforeEach(async () => {
  // Tests read `asked` by position and length, so questions from an earlier test would shift both.
  model.asked.length = 0;
  model.says = {};
  model.answers = undefined;
  Object.assign(process.env, {
    OPENAI_BASE_URL: model.url,
    OPENAI_API_KEY: 'sk-server',
    OPENAI_DOCUMENT_TIMEOUT_MS: '',
  });
  // A new session for each test, as each session has only two attempts.
  owner = await anOwner();
});

type Sent = [content: Buffer<ArrayBuffer>, name?: string, type?: string];

/**
 * Appends the files under one field name, so two files arrive as a list. Without files the form is
 * empty, which is how the tests upload nothing.
 */
function form(field: string, files: Sent[]) {
  const data = new FormData();
  for (const [content, name = 'a.pdf', type = 'application/pdf'] of files) {
    data.append(field, new File([content], name, { type }));
  }
  return data;
}

/**
 * The body is spread after the status, so a `status` field in the body would replace the HTTP
 * status.
 */
const autofill = async (...files: Sent[]) => {
  const { status, body } = await owner.post('/api/company-documents/auto-fill', form('documents', files));
  return { status, ...body };
};
const readSoftware = async (...files: Sent[]) => {
  const { status, body } = await owner.post('/api/pdf/extract-text-software', form('pdf', files));
  return { status, ...body };
};
const readInvoice = async (...files: Sent[]) => {
  const { status, body } = await owner.post('/api/invoice-ocr/extract', form('invoice', files));
  return { status, ...body };
};

/**
 * Has 70 characters, six more than the 64 that the reply is expected to keep.
 */
const KEY = 'a1'.repeat(35);
const UUID = '0f8fad5b-d9cb-469f-a165-70867728950e';
/**
 * Long enough to count as readable, but without software data: `readSoftware` refuses it, and two
 * copies of it leave the patterns nothing to find.
 */
const rut = aPdf(
  'Registro Unico Tributario de Tienda Rosa S.A.S. con NIT 900123456 y domicilio en la ciudad de Cali',
);
const dian =
  aPdf(`Informacion del software Identificacion ${UUID} Nombre Vantiro Clave tecnica ${KEY} Pin 12345
  Prefijo SETP Numero Resolucion 18760000001 Rango desde 990000000 Rango hasta 995000000 Fecha desde 15-03-2024 Fecha hasta: 15-03-2026`);

test('the company data are read from two documents, at most twice per sign-in', async () => {
  // The model contradicts the DIAN document on the pin and is unsure about the software, which
  // shows the source that wins: 12345 and 0.95 come from the document, while `test_set_id`, which
  // the document lacks, comes from the model.
  const said = {
    company: { name: 'Tienda Rosa' },
    software: { pin: '999', test_set_id: 'from the model' },
    confidence: { company: 0.9, software: 0.1 },
    missing: ['email'],
  };
  // The words around the JSON require the server to find the object inside the answer before
  // parsing it.
  model.says = `Claro: ${JSON.stringify(said)} Listo.`;
  // The second file has a generic type, so it must be accepted by its extension, also in capitals.
  const reply = await autofill([rut, 'rut.pdf'], [dian, 'DIAN.PDF', 'application/octet-stream']);
  expect(reply).toMatchObject({
    status: 200,
    success: true,
    company: { name: 'Tienda Rosa' },
    industry: {},
    software: {
      identifier: UUID,
      pin: '12345',
      technical_key: KEY.slice(0, 64),
      test_set_id: 'from the model',
    },
    resolution: {
      type_document_id: '1',
      resolution: '18760000001',
      prefix: 'SETP',
      from: '990000000',
      to: '995000000',
      date_from: '2024-03-15',
      resolution_date: '2024-03-15',
      date_to: '',
    },
    confidence: { company: 0.9, software: 0.95, resolution: 0.95 },
    missing: ['email'],
    attempts: { attemptsUsed: 1, attemptsLimit: 2, attemptsRemaining: 1 },
  });
  expect(reply.data.software).toEqual(reply.software);
  // The default turns a model that was not asked into a failed comparison instead of a TypeError.
  const [{ key, body, question } = {}] = model.asked;
  expect({ key, ...body }).toMatchObject({
    key: 'sk-server',
    model: 'gpt-4o-mini',
    temperature: 0,
    max_tokens: 2200,
  });
  expect(question).toMatch(
    /--- Documento 1: rut.pdf ---\nRegistro Unico[\s\S]+--- Documento 2: DIAN.PDF ---/,
  );

  // An unreadable document uses up an attempt too, so none remains. The list names just the file
  // with too little text.
  expect(await autofill([rut], [aPdf('short'), 'short.pdf'])).toMatchObject({
    status: 422,
    message: expect.stringMatching(/^No se pudo leer suficiente texto de uno de los PDFs/),
    details: { attempts: { attemptsRemaining: 0 }, emptyDocuments: ['short.pdf'] },
  });
  expect(await autofill([rut], [dian])).toMatchObject({
    status: 429,
    details: { attemptsUsed: 2, attemptsRemaining: 0 },
  });
  // Neither the unreadable pair nor the request over the limit reached the model.
  expect(model.asked).toHaveLength(1);
});

const unreadable = { status: 502, message: 'OpenAI no devolvio un JSON valido.' };
test.each<{
  what: string;
  answers?: typeof model.answers;
  /** Time limit of the server for the model, in milliseconds. */
  patience?: string;
  says?: string;
  key?: string;
  expected: object;
}>([
  { what: 'answers without JSON', says: 'No puedo', expected: unreadable },
  { what: 'stops in the middle', says: '{"company":{"name":"}', expected: unreadable },
  { what: 'returns a web page', answers: response => response.end('<html>'), expected: unreadable },
  {
    what: 'refuses the key',
    // The body of this refusal contains the key, and `details: null` shows that it is not passed
    // on to the user.
    answers: response => response.writeHead(401).end('{"error":"sk-server"}'),
    expected: { status: 502, message: 'OpenAI no acepta la clave de la empresa.', details: null },
  },
  {
    what: 'refuses the document as too large',
    answers: response => response.writeHead(413).end(),
    expected: { status: 413, message: 'El documento es demasiado grande para OpenAI.' },
  },
  {
    what: 'never answers',
    // Leaves the response open, so the request ends by the time limit of 300 ms.
    answers: () => {},
    patience: '300',
    expected: { status: 500, message: 'OpenAI no responde. Intenta de nuevo en unos minutos.' },
  },
  {
    what: 'has no key',
    key: '',
    expected: { status: 500, message: expect.stringMatching(/^OpenAI API key not found/) },
  },
])(
  'when the model $what, the data are read by patterns, or the response names the reason',
  async ({ answers, says = {}, key, patience = '', expected }) => {
    // `Object.assign` also copies an undefined `answers`, and the model then replies with `says`.
    Object.assign(model, { answers, says });
    process.env.OPENAI_DOCUMENT_TIMEOUT_MS = patience;
    // Compared with undefined because the empty key is itself one of the cases.
    if (key !== undefined) process.env.OPENAI_API_KEY = key;
    // The DIAN document holds software data that patterns can find, so the request succeeds and
    // `missing` reports that the model did not help.
    expect(await autofill([rut], [dian])).toMatchObject({
      status: 200,
      software: { identifier: UUID },
      missing: ['openai_fallback'],
    });
    // Two copies of `rut` give the patterns no software data, so the reason becomes visible. This
    // is the owner's second and last attempt.
    expect(await autofill([rut], [rut])).toMatchObject(expected);
    // Invoices have no reading by patterns, and they do not count towards the two attempts, or
    // this third request would get a 429.
    expect(await readInvoice([rut])).toMatchObject(expected);
    // Three requests lead to at most three questions, so a failed question is not repeated.
    // Without a key there may be fewer.
    expect(model.asked.length).toBeLessThanOrEqual(3);
  },
);

test('the software data are read without the model', async () => {
  const reply = await readSoftware([dian]);
  expect(reply).toMatchObject({
    status: 200,
    software: { pin: '12345' },
    missing: [],
    data: { confidence: { software: 0.95 } },
  });
  expect(reply).not.toHaveProperty('company');
  expect(model.asked).toEqual([]);
});

// A wrong number or type of files gives 400, while a PDF that is accepted but yields too little
// gives 422. Both are decided before the model is asked.
test.each([
  { ask: autofill, files: [[rut]], status: 400, message: /^Debes subir exactamente dos PDFs/ },
  {
    ask: autofill,
    files: [[rut], [rut, 'a.png', 'image/png']],
    status: 400,
    message: /^Solo se permiten archivos PDF/,
  },
  { ask: readSoftware, files: [], status: 400, message: /^Debes subir un PDF DIAN valido/ },
  {
    ask: readSoftware,
    files: [[aPdf('short')]],
    status: 422,
    message: /^No se pudo leer suficiente texto del PDF DIAN/,
  },
  { ask: readSoftware, files: [[rut]], status: 422, message: /^No fue posible encontrar datos de software/ },
  { ask: readInvoice, files: [], status: 400, message: /^Debes adjuntar una factura/ },
  { ask: readInvoice, files: [[rut, 'a.heic', 'image/heic']], status: 400, message: /^Formato no soportado/ },
  {
    ask: readInvoice,
    files: [[aPdf('short')]],
    status: 422,
    message: /^No se pudo leer texto suficiente del PDF/,
  },
] as { ask: typeof autofill; files: Sent[]; status: number; message: RegExp }[])(
  'a missing or unsuitable document is refused: $message',
  async ({ ask, files, status, message }) => {
    expect(await ask(...files)).toMatchObject({
      status,
      success: false,
      message: expect.stringMatching(message),
    });
    expect(model.asked).toEqual([]);
  },
);

/**
 * Starts with a zlib header followed by a byte that is no valid block, so inflating it fails.
 * Latin-1 keeps each character a single byte, where UTF-8 would write two for the last ones.
 */
const brokenStream = Buffer.from('stream\nx\x9c\xff\nendstream\n', 'latin1');

// The pattern `(ab)Tj` has six bytes, so 60,000,000 bytes hold ten million text operators.
test.each([
  ['a zlib bomb', pdfOf(Buffer.alloc(400 * 1024 * 1024))],
  ['a page of ten million words', pdfOf(Buffer.alloc(60_000_000, '(ab)Tj'))],
  ['a million streams', Buffer.alloc(8 * 1024 * 1024, brokenStream)],
])('%s is refused, and does not block other requests', async (_what, file) => {
  // Not awaited yet, so that the next line can count the requests served while the file is being
  // read.
  const reading = readSoftware([file]);
  expect(await countServedDuring(reading)).toBeGreaterThan(5);
  expect(await reading).toMatchObject({ status: 422 });
});

test('an invoice is read from its text or from its picture', async () => {
  // The rows test the reading of numbers: a quantity of 0.500 is a half, but a price of 2.500 is
  // 2500. The empty row and the one with a negative price are dropped, and a quantity of 0 becomes
  // 1.
  model.says = {
    vendor: { name: 'Proveedor' },
    number: 77,
    date: '5/3/2026',
    items: [
      { name: 'Arroz', quantity: '0.500', unit_price: '$ 1,234.56', tax_rate: 19, total: 100 },
      { name: '', title: '', description: '' },
      { qty: 0, price: 'COP. 2.500', sku: 'A-1' },
      { name: 'Devuelto', price: -5 },
    ],
    totals: { total: '2.500,00' },
    confidence: '0.8',
  };
  const line = { type_item_identification_id: '1', unit_measure_id: '70', allowance_charges: [] };
  // The tax is 19% of the line total of 100 that the model gave, not of 0.5 × 1234.56.
  const iva = {
    id: 1,
    tax_id: 1,
    tax_category_id: '01',
    name: 'IVA',
    percent: 19,
    tax_amount: 19,
    taxable_amount: 100,
  };
  // Expected from both sources. The day comes first in 5/3/2026, and the ids keep the position in
  // the model's list, so `ocr-3` follows `ocr-1`.
  const record = {
    supplier: { name: 'Proveedor' },
    customer: {},
    invoice: { number: '77', prefix: '', issue_date: '2026-03-05', currency: 'COP' },
    items: [
      {
        ...line,
        id: 'ocr-1',
        title: 'Arroz',
        description: 'Arroz',
        code_identification: 'OCR-1',
        invoiced_quantity: 0.5,
        unit_price: 1234.56,
        line_extension_amount: 100,
        tax_totals: [iva],
      },
      {
        ...line,
        id: 'ocr-3',
        title: 'Producto 3',
        description: 'Producto 3',
        code_identification: 'A-1',
        invoiced_quantity: 1,
        unit_price: 2500,
        line_extension_amount: 2500,
        tax_totals: [],
      },
    ],
    totals: { subtotal: 0, tax: 0, total: 2500 },
    payment: {},
    confidence: 0.8,
    warnings: [],
  };
  const text = await readInvoice([rut]);
  expect(text.data).toEqual({
    source: 'pdf-text',
    raw_text: expect.stringContaining('Tienda Rosa'),
    ...record,
  });
  const picture = await readInvoice([Buffer.from('photo'), 'A.PNG', 'application/octet-stream']);
  expect(picture.data).toEqual({ source: 'image-ocr', ...record });
  // The second question carries the picture itself as a data URL, with the type that the upload
  // declared.
  expect(model.asked[1]?.question[1]).toEqual({
    type: 'image_url',
    image_url: { url: `data:application/octet-stream;base64,${btoa('photo')}` },
  });
});
