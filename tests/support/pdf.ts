import { deflateSync } from 'node:zlib';

/** A minimal PDF that shows this text. `more` are drawing commands before the text. */
export const aPdf = (text: string, more = '') => pdfOf(`${more}BT (${text}) Tj ET`);

/** A minimal PDF with these drawing commands, compressed, and optional further objects. */
export function pdfOf(content: string | Buffer, objects = ''): Buffer<ArrayBuffer> {
  const head = `%PDF-1.4\n${objects}\n9 0 obj\n<</Filter /FlateDecode>>\nstream\n`;
  return Buffer.concat([
    Buffer.from(head, 'latin1'),
    deflateSync(content),
    Buffer.from('\nendstream\nendobj\n'),
  ]);
}
