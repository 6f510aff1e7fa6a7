import { extractTextOperators } from './pdfOperators.ts';
import { inflatePdfStream, newLimits, streamsIn } from './pdfStreams.ts';
import { buildFontMaps } from './toUnicodeMaps.ts';

export const MAX_TEXT_PER_DOCUMENT = 12_000;

/**
 * Extracts the text of a PDF's pages as one line, in file order. All searches only move forward, so that the time is
 * linear in the file size. Returns an empty text if the file exceeds the limits.
 */
export function readPdfText(file: Buffer): string {
  const raw = file.toString('latin1');
  try {
    const text = textOfStreams(raw) || printableFallback(raw);
    return text.slice(0, MAX_TEXT_PER_DOCUMENT);
  } catch (error) {
    if (error instanceof RangeError) return '';
    throw error;
  }
}

function textOfStreams(raw: string): string {
  const limits = newLimits();
  const fonts = buildFontMaps(raw, limits);
  let text = '';
  for (const [stream] of streamsIn(raw)) {
    const content = inflatePdfStream(stream, limits);
    if (content.includes('begincmap')) continue;
    const shown = collapseBlanks(extractTextOperators(content, fonts));
    if (shown) text += text ? ` ${shown}` : shown;
    if (text.length >= MAX_TEXT_PER_DOCUMENT) break;
  }
  return text;
}

// biome-ignore lint/suspicious/noControlCharactersInRegex: they stand between the words of some files
const BLANKS = /[\s\x01-\x1f]+/g;

const collapseBlanks = (text: string) => text.replaceAll('\0', '').replace(BLANKS, ' ').trim();

/** Printable characters of a file without readable text operators. Includes PDF syntax. */
const printableFallback = (raw: string) => collapseBlanks(raw.replace(/[^\s -~ÁÉÍÓÚÜÑáéíóúüñ]/g, ' '));
