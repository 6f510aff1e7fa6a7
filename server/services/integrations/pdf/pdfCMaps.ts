import { between, type PdfLimits } from './pdfStreams.ts';

/** Unicode texts of a font's character codes, by the codes' upper-case hex digits. */
export interface ToUnicodeMap {
  codes: Map<string, string>;
  /** Bytes per code. */
  codeSize: number;
}

const MAX_CODE_BYTES = 4;
const CODE = `<([\\dA-Fa-f]{1,${2 * MAX_CODE_BYTES}})>`;
const MEANING = '<([\\dA-Fa-f\\s]{1,1024})>';
const CODE_SPACE = /begincodespacerange\s*<([\dA-Fa-f]+)>\s*<[\dA-Fa-f]+>/;
const SINGLE = new RegExp(`${CODE}\\s*${MEANING}`, 'g');
const RANGE = new RegExp(`${CODE}\\s*${CODE}\\s*${MEANING}`, 'g');

export function parseToUnicodeCMap(text: string, limits: PdfLimits): ToUnicodeMap {
  const codes = new Map<string, string>();
  const add = (code: string, meaning: string) => {
    limits.codes -= 1;
    if (limits.codes < 0) throw new RangeError('the fonts of the file have too many codes');
    codes.set(code.toUpperCase(), unicodeFromHex(meaning));
  };
  for (const [block] of between(text, /beginbfchar/, /endbfchar/)) {
    for (const [, code = '', meaning = ''] of block.matchAll(SINGLE)) add(code, meaning);
  }
  for (const [block] of between(text, /beginbfrange/, /endbfrange/)) {
    for (const [, first = '', last = '', meaning = ''] of withoutLists(block).matchAll(RANGE)) {
      for (const [code, hex] of codesOfRange(first, last, meaning.replace(/\s/g, ''))) add(code, hex);
    }
  }
  return { codes, codeSize: readCodeSize(text) };
}

/** Codes of a range with their texts. The last four hex digits of the text increase with the code. */
function* codesOfRange(first: string, last: string, meaning: string) {
  const start = Number.parseInt(first, 16);
  const prefix = meaning.slice(0, -4);
  const base = Number.parseInt(meaning.slice(-4), 16);
  for (let code = start; code <= Number.parseInt(last, 16); code += 1) {
    const digits = (base + code - start).toString(16).padStart(4, '0');
    yield [code.toString(16).padStart(first.length, '0'), prefix + digits] as const;
  }
}

function readCodeSize(text: string): number {
  const digits = CODE_SPACE.exec(text)?.[1]?.length ?? 4;
  return Math.min(Math.max(Math.trunc(digits / 2), 1), MAX_CODE_BYTES);
}

/** Removes arrays of texts, which are not supported and would be misread as ranges. */
const withoutLists = (block: string) => block.replace(/\[[^\]]*(\]|$)/g, '[]');

const utf16 = new TextDecoder('utf-16be', { ignoreBOM: true });

/** Decodes UTF-16 with four hex digits per unit. Ignores an incomplete last unit. */
export function unicodeFromHex(hex: string): string {
  const digits = hex.replace(/\s/g, '');
  return utf16.decode(Buffer.from(digits.slice(0, digits.length - (digits.length % 4)), 'hex'));
}
