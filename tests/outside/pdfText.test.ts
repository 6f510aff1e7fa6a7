/*
 * Checks the reader that extracts text from PDF files: which text it returns, and that oversized
 * or malformed input cannot keep it busy. `pdfOf` builds a file from page operators and, if given,
 * further PDF objects such as fonts. Most tests call `readPdfText` directly; the slow inputs run
 * in a worker, and the last test goes through the asynchronous `extractPdfText`.
 */
import { once } from 'node:events';
import { join } from 'node:path';
import { setImmediate } from 'node:timers/promises';
import { Worker } from 'node:worker_threads';
import { expect, onTestFinished, test } from 'vitest';
import { extractPdfText } from '../../server/services/integrations/pdf/pdfReader.ts';
import { readPdfText } from '../../server/services/integrations/pdf/pdfText.ts';
import { pdfOf } from '../support/pdf.ts';
import { ROOT } from '../support/root.ts';

// Some rows need decoding by hand. Octal 101 is 65, the letter A, while a doubled backslash gives
// one backslash and leaves the following 101 as text. FEFF is a byte order mark and yields no
// character. The digits 4 8 69 7 are joined to 48 69 7, and the single last digit is dropped,
// which leaves "Hi".
test.each([
  ['(Hel) Tj (lo) Tj', 'Hel lo'],
  ['[(Hel) -20 (lo)] TJ', 'Hello'],
  ['[] 0 d (a) Tj (b) Tj [(c)] TJ', 'abc'],
  [String.raw`(a\)b) Tj`, 'a)b'],
  ["(a(b)c) Tj (x) ' (d) Tj", 'd'],
  [String.raw`(\101\\101\q) Tj`, String.raw`A\101\q`],
  ['(a\n \x01\xa0b) Tj', 'a b'],
  ['<00480069> Tj', 'Hi'],
  ['<FEFF00480069> Tj', 'Hi'],
  ['<FEFF0048006900> Tj', 'Hi'],
  ['<4 8 69 7> Tj', 'Hi'],
  ['<F1> Tj (b) Tj', '\ufffd b'],
  // Its compressed form ends in a carriage return, which is not part of the line end.
  ['(9oafzzz) Tj', '9oafzzz'],
])('a page with the operators %j has the text %j', (content, text) => {
  // Latin-1 turns each character into one byte, so `\xa0` and `\x01` reach the reader unchanged.
  expect(readPdfText(pdfOf(Buffer.from(content, 'latin1')))).toBe(text);
});

/**
 * Object 2 holds the character map, and the names F1 and TT1 share the font that uses it. F2 is
 * deliberately not defined.
 */
const fonts = (codes: string) => `1 0 obj <</ToUnicode 2 0 R>> endobj
2 0 obj stream\nbegincmap ${codes}\nendstream endobj
3 0 obj <</Font <</F1 1 0 R /TT1 1 0 R>>>> endobj`;

// A range counts up from its target: with 0041 mapped to 0061, code 0043 is two further and gives
// 0063, "c". A list in brackets names each target instead. D83D DE00 is a surrogate pair, so one
// code gives one emoji. The code space 00 to FF makes codes one byte long, and the unmapped B
// stays as it is.
test.each([
  ['1 beginbfchar <0041> <0062> endbfchar', '<0041> Tj', 'b'],
  ['1 beginbfchar <0041> <62> endbfchar', '<00410042> Tj', 'B'],
  ['1 beginbfchar <0041> <D83DDE00> endbfchar', String.raw`(\000A) Tj`, '😀'],
  ['1 beginbfrange <0041> <0043> <0061> endbfrange', '<004100420043> Tj', 'abc'],
  ['1 beginbfrange <0041> <0043> <61> endbfrange', '<0043> Tj', 'c'],
  ['beginbfrange <0041><0042>[<0061><0062><0063>] <0043><0043><0064> endbfrange', '<0043> Tj', 'd'],
  ['begincodespacerange <00> <FF> endcodespacerange beginbfchar <41> <0062> endbfchar', '(AB) Tj', 'bB'],
])('with the character map %j, %j has the text %j', (codes, string, text) => {
  expect(readPdfText(pdfOf(`/F1 12 Tf ${string}`, fonts(codes)))).toBe(text);
  expect(readPdfText(pdfOf(`/F2 1 Tf (plain) Tj`, fonts(codes)))).toBe('plain');
});

// Each map covers all 65,536 two-byte codes, so the limit on ranges tested below must leave room
// for both.
test('two fonts with complete character maps can be read', () => {
  const map = 'begincmap beginbfrange <0000> <FFFF> <0000> endbfrange';
  const objects = `1 0 obj <</ToUnicode 2 0 R>> endobj 2 0 obj stream\n${map}\nendstream endobj
3 0 obj <</ToUnicode 4 0 R>> endobj 4 0 obj stream\n${map}\nendstream endobj
5 0 obj <</Font <</F1 1 0 R /F2 3 0 R>>>> endobj`;
  const page = '/F1 9 Tf <00480069> Tj /F2 9 Tf <00410062> Tj';
  expect(readPdfText(pdfOf(page, objects))).toBe('Hi Ab');
});

test('a long text is truncated, and a file without text operators returns its printable characters', () => {
  // The 5,000 words have 20,000 letters, well over the limit.
  expect(readPdfText(pdfOf('(word) Tj '.repeat(5000)))).toHaveLength(12_000);
  expect(readPdfText(Buffer.from('%PDF-1.4 \0\x80 Año', 'latin1'))).toBe('%PDF-1.4 Año');
});

const LARGEST = 8 * 1024 * 1024;
/**
 * `repeat` rounds a fractional count down, so the result never exceeds `LARGEST`.
 */
const filled = (piece: string) => piece.repeat(LARGEST / piece.length);

// Small files that expand enormously: 65 MB of repeated text, a range of over four billion codes,
// and about 466,000 ranges of 32,768 codes each. The pages do contain text, so an empty result
// shows that reading was given up.
test.each([
  ['a zlib bomb', pdfOf(Buffer.alloc(65 * 1024 * 1024, '(a) Tj '))],
  ['a range without end', pdfOf('(a) Tj', fonts('beginbfrange <0000> <FFFFFFFF> <0061> endbfrange'))],
  ['many ranges', pdfOf('(a) Tj', fonts(`beginbfrange ${filled('<0000><7FFF><0061>')} endbfrange`))],
])('reading %s is aborted', (_what, file) => {
  expect(readPdfText(file)).toBe('');
});

// Each piece opens or repeats something without completing a document. A reader that searched the
// rest of the file again at each piece would need quadratic time. Each is tried as a bare file and
// as the content of a page.
test.each([
  '(',
  '[',
  '<',
  '1 ',
  '1 0 obj ',
  'stream\n',
  '\nendstream',
  'stream\nx\nendstream\n',
  '/F1 1 ',
  '() ',
])('8 MB of %j are read in seconds, not hours', async piece => {
  for (const file of [Buffer.from(filled(piece)), pdfOf(filled(piece))]) {
    // Runs in a thread, which can be terminated when the test times out.
    const thread = new Worker(join(ROOT, 'server/services/integrations/pdf/pdfThread.ts'), {
      workerData: file,
    });
    onTestFinished(() => void thread.terminate());
    // `once` also rejects when the thread emits an error, so a crash fails the test without
    // waiting for the timeout.
    await once(thread, 'message');
  }
});

test('a text that arrives while the server is busy is read', async () => {
  const reading = extractPdfText({ buffer: pdfOf('(Tienda Rosa) Tj') });
  // Gives the event loop a turn, so that the reading can get under way before this thread is
  // blocked.
  await setImmediate();
  // Blocks this thread while the other one starts and reads.
  Atomics.wait(new Int32Array(new SharedArrayBuffer(4)), 0, 0, 1000);
  expect(await reading).toBe('Tienda Rosa');
});
