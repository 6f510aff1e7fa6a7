import { deflateSync } from 'node:zlib';

/** A PDF whose page shows the text; `more` stands before it. */
export const aPdf = (text: string, more = '') => pdfOf(`${more}BT (${text}) Tj ET`);

/** A PDF with what its page draws, compressed as programs do it. */
export function pdfOf(content: string | Buffer, objects = ''): Buffer<ArrayBuffer> {
  const head = `%PDF-1.4\n${objects}\n9 0 obj\n<</Filter /FlateDecode>>\nstream\n`;
  return Buffer.concat([
    Buffer.from(head, 'latin1'),
    deflateSync(content),
    Buffer.from('\nendstream\nendobj\n'),
  ]);
}
