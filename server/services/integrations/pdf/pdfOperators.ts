import type { ToUnicodeMap } from './pdfCMaps.ts';
import { decodeHexString, decodePdfString } from './pdfStrings.ts';
import type { FontMaps } from './toUnicodeMaps.ts';

const FONT = /\/(F[A-Za-z\d]+)\s+[\d.]+\s+Tf/y;
const HEX_STRING = /<([\dA-Fa-f\s]+)>/y;
const SHOW = /\s*Tj/y;
const ARRAY_END = /\]\s*TJ/g;

/** Extracts the strings that a page shows, with a space between text operators. */
export function extractTextOperators(content: string, fonts: FontMaps): string {
  const pieces: string[] = [];
  let font: ToUnicodeMap | undefined;
  const endOfLiteral = literalEnds(content);
  const endOfArray = arrayEnds(content);
  /**
   * Operator readers by first character. They return the position after the operator, or undefined for other operators.
   */
  const readers: Record<string, (start: number) => number | undefined> = {
    '/': start => {
      const name = matchAt(FONT, content, start)?.[1];
      if (!name) return undefined;
      font = fonts.get(name);
      return FONT.lastIndex;
    },
    '(': start => {
      const { close, behind } = endOfLiteral(start);
      if (behind) pieces.push(decodePdfString(content.slice(start + 1, close), font));
      return behind;
    },
    '<': start => {
      const hex = matchAt(HEX_STRING, content, start)?.[1];
      if (!hex || !matchAt(SHOW, content, HEX_STRING.lastIndex)) return undefined;
      pieces.push(decodeHexString(hex, font));
      return SHOW.lastIndex;
    },
    '[': start => {
      const { close, behind } = endOfArray(start);
      if (behind) pieces.push(stringsOf(content.slice(start + 1, close), font));
      return behind;
    },
  };
  const mark = /[/(<[]/g;
  while (mark.test(content)) {
    const start = mark.lastIndex - 1;
    mark.lastIndex = readers[content.charAt(start)]?.(start) ?? start + 1;
  }
  return pieces.join(' ');
}

/** Joins the strings of a TJ array. They are parts of words, and the numbers between them are letter spacing. */
function stringsOf(array: string, font: ToUnicodeMap | undefined): string {
  const endOfLiteral = literalEnds(array);
  let text = '';
  const mark = /[(<]/g;
  while (mark.test(array)) {
    const start = mark.lastIndex - 1;
    if (array[start] === '(') {
      const { close } = endOfLiteral(start);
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

/** End of a string or array. `behind` is the position after its operator, if that shows text. */
interface End {
  close: number;
  behind?: number | undefined;
}

/** Caches the last end found: everything that starts before it ends there too. Avoids quadratic time. */
function rememberLastEnd(find: (start: number) => End) {
  let last: End = { close: -1 };
  return (start: number) => {
    if (start > last.close) last = find(start);
    return last;
  };
}

/** Finds ends of strings in parentheses. */
const literalEnds = (content: string) =>
  rememberLastEnd(start => {
    const close = findClosingParenthesis(content, start + 1);
    return { close, behind: matchAt(SHOW, content, close + 1) ? SHOW.lastIndex : undefined };
  });

/** Finds ends of arrays that are shown with TJ. */
const arrayEnds = (content: string) =>
  rememberLastEnd(start => {
    const found = matchAt(ARRAY_END, content, start);
    return found ? { close: found.index, behind: ARRAY_END.lastIndex } : { close: Number.POSITIVE_INFINITY };
  });

/** Position of the next closing parenthesis that is not escaped. */
function findClosingParenthesis(content: string, start: number): number {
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
