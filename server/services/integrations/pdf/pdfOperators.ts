import type { ToUnicodeMap } from './pdfCodes.ts';
import type { FontMaps } from './pdfFonts.ts';
import { decodeHexString, decodePdfString } from './pdfStrings.ts';

const FONT = /\/(F[A-Za-z\d]+)\s+[\d.]+\s+Tf/y;
const HEX_STRING = /<([\dA-Fa-f\s]+)>/y;
const SHOW = /\s*Tj/y;
const ARRAY_END = /\]\s*TJ/g;

/** The strings that a page shows, with a space between those of different operators. */
export function extractTextOperators(content: string, fonts: FontMaps): string {
  const pieces: string[] = [];
  let font: ToUnicodeMap | undefined;
  const endOfLiteral = literalEnds(content);
  const endOfArray = arrayEnds(content);
  /** By its mark, each reads an operator and gives the place behind it; none when it is no operator for text. */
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

/** The strings of an array are parts of words, and the numbers between them the distances of its letters. */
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

/** Where something closes, and the place behind its operator when it is shown. */
interface End {
  close: number;
  behind?: number | undefined;
}

/** All that open before the same end close there, so it is looked for once. */
function lookedForOnce(find: (start: number) => End) {
  let last: End = { close: -1 };
  return (start: number) => {
    if (start > last.close) last = find(start);
    return last;
  };
}

/** The ends of strings in parentheses. */
const literalEnds = (content: string) =>
  lookedForOnce(start => {
    const close = closeOf(content, start + 1);
    return { close, behind: matchAt(SHOW, content, close + 1) ? SHOW.lastIndex : undefined };
  });

/** The next places where an array is shown. */
const arrayEnds = (content: string) =>
  lookedForOnce(start => {
    const found = matchAt(ARRAY_END, content, start);
    return found ? { close: found.index, behind: ARRAY_END.lastIndex } : { close: Number.POSITIVE_INFINITY };
  });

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
