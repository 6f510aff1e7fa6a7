import type { ToUnicodeMap } from './pdfCodes.ts';
import type { FontMaps } from './pdfFonts.ts';
import { decodeHexString, decodePdfString } from './pdfStrings.ts';

/** The strings that a page shows, with a space between those of different operators. */
export function extractTextOperators(content: string, fonts: FontMaps): string {
  const page = new PdfPage(content, fonts);
  const mark = /[/(<[]/g;
  while (mark.test(content)) {
    const start = mark.lastIndex - 1;
    mark.lastIndex = page.readOperator(start) ?? start + 1;
  }
  return page.pieces.join(' ');
}

const FONT = /\/(F[A-Za-z\d]+)\s+[\d.]+\s+Tf/y;
const HEX_STRING = /<([\dA-Fa-f\s]+)>/y;
const SHOW = /\s*Tj/y;

class PdfPage {
  readonly pieces: string[] = [];
  readonly #content: string;
  readonly #fonts: FontMaps;
  readonly #literals: LiteralEnds;
  #font: ToUnicodeMap | undefined;
  #array = { close: -1, end: -1 };

  constructor(content: string, fonts: FontMaps) {
    this.#content = content;
    this.#fonts = fonts;
    this.#literals = new LiteralEnds(content);
  }

  /** Reads what begins at the mark, and gives the place behind it; none when it is no operator for text. */
  readOperator(start: number): number | undefined {
    const mark = this.#content[start];
    if (mark === '/') return this.#selectFont(start);
    if (mark === '[') return this.#showArray(start);
    return mark === '(' ? this.#showLiteral(start) : this.#showHex(start);
  }

  #selectFont(start: number) {
    const name = matchAt(FONT, this.#content, start)?.[1];
    if (!name) return undefined;
    this.#font = this.#fonts.get(name);
    return FONT.lastIndex;
  }

  #showLiteral(start: number) {
    const { close, shownEnd } = this.#literals.of(start);
    if (shownEnd) this.pieces.push(decodePdfString(this.#content.slice(start + 1, close), this.#font));
    return shownEnd;
  }

  #showHex(start: number) {
    const hex = matchAt(HEX_STRING, this.#content, start)?.[1];
    if (!hex || !matchAt(SHOW, this.#content, HEX_STRING.lastIndex)) return undefined;
    this.pieces.push(decodeHexString(hex, this.#font));
    return SHOW.lastIndex;
  }

  #showArray(start: number) {
    if (start > this.#array.close) this.#array = endOfArray(this.#content, start);
    const { close, end } = this.#array;
    if (close === Number.POSITIVE_INFINITY) return undefined;
    this.pieces.push(stringsOf(this.#content.slice(start + 1, close), this.#font));
    return end;
  }
}

/** The next place where an array is shown. */
function endOfArray(content: string, start: number) {
  const pattern = /\]\s*TJ/g;
  pattern.lastIndex = start;
  const close = pattern.exec(content)?.index ?? Number.POSITIVE_INFINITY;
  return { close, end: pattern.lastIndex };
}

/** The strings of an array are parts of words, and the numbers between them the distances of its letters. */
function stringsOf(array: string, font: ToUnicodeMap | undefined): string {
  const literals = new LiteralEnds(array);
  let text = '';
  const mark = /[(<]/g;
  while (mark.test(array)) {
    const start = mark.lastIndex - 1;
    if (array[start] === '(') {
      const { close } = literals.of(start);
      if (close === Number.POSITIVE_INFINITY) continue;
      text += decodePdfString(array.slice(start + 1, close), font);
      mark.lastIndex = close + 1;
    } else {
      const hex = matchAt(HEX_STRING, array, start)?.[1];
      if (!hex) continue;
      text += decodeHexString(hex, font);
      mark.lastIndex = HEX_STRING.lastIndex;
    }
  }
  return text;
}

/** Finds the ends of strings in parentheses. All that open before the same one end there, so it is looked for once. */
class LiteralEnds {
  readonly #content: string;
  #last: { close: number; shownEnd: number | undefined } = { close: -1, shownEnd: undefined };

  constructor(content: string) {
    this.#content = content;
  }

  of(start: number) {
    if (start > this.#last.close) {
      const close = closeOf(this.#content, start + 1);
      const isShown = matchAt(SHOW, this.#content, close + 1);
      this.#last = { close, shownEnd: isShown ? SHOW.lastIndex : undefined };
    }
    return this.#last;
  }
}

/** The first parenthesis that no backslash belongs to. */
function closeOf(content: string, start: number): number {
  for (let at = start; at < content.length; at += 1) {
    if (content[at] === ')') return at;
    if (content[at] === '\\') at += 1;
  }
  return Number.POSITIVE_INFINITY;
}

function matchAt(pattern: RegExp, text: string, start: number) {
  pattern.lastIndex = start;
  return pattern.exec(text);
}
