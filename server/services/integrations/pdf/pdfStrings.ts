/*
 * Turns PDF strings, written as hex digits or as escaped literals, into text. With a font's map,
 * both forms become bytes that are looked up as character codes. Without one, hex is read as
 * UTF-16 or UTF-8, and a literal only loses its escapes.
 */
import { type ToUnicodeMap, unicodeFromHex } from './pdfCMaps.ts';

/** Decodes a string of hex digits. */
export function decodeHexString(hex: string, map: ToUnicodeMap | undefined): string {
  const bytes = hexToBytes(hex);
  if (map) return decodePdfBytes(bytes, map);
  const isUtf16 = bytes[0] === 0xfe && bytes[1] === 0xff;
  return isUtf16 ? unicodeFromHex(bytes.toString('hex', 2)) : bytes.toString('utf8');
}

/** Decodes a string in parentheses. */
export function decodePdfString(text: string, map: ToUnicodeMap | undefined): string {
  return map
    ? decodePdfBytes(literalToBytes(text), map)
    : text.replace(/\\([0-7]{1,3}|[nrtbf()\\])/g, unescaped);
}

function decodePdfBytes(bytes: Buffer, { codes, codeSize }: ToUnicodeMap): string {
  let text = '';
  for (let at = 0; at < bytes.length; ) {
    const code = bytes.subarray(at, at + codeSize);
    // Tries `codeSize` bytes, then the first byte alone, then that byte as Latin-1. A miss
    // advances by one byte: with `codeSize` 2 and only 41 mapped, 00 41 gives a NUL, then the
    // meaning of 41.
    const meaning = codes.get(bytesToHexKey(code));
    const byte = code.subarray(0, 1);
    text += meaning ?? codes.get(bytesToHexKey(byte)) ?? byte.toString('latin1');
    at += meaning === undefined ? 1 : code.length;
  }
  return text;
}

const bytesToHexKey = (bytes: Buffer) => bytes.toString('hex').toUpperCase();

/** Ignores an incomplete last byte. */
const hexToBytes = (hex: string) => Buffer.from(hex.replace(/\s/g, ''), 'hex');

const literalToBytes = (text: string) =>
  Buffer.from(text.replace(/\\([0-7]{1,3}|[\s\S])/g, unescaped), 'latin1');

const ESCAPES: Record<string, string> = { n: '\n', r: '\r', t: '\t', b: '\b', f: '\f' };

/**
 * Octal digits are a character code: \101 is 65, an A.
 */
const unescaped = (_: string, escaped: string) =>
  /[0-7]/.test(escaped) ? String.fromCharCode(Number.parseInt(escaped, 8)) : (ESCAPES[escaped] ?? escaped);
