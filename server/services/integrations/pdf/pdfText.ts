import { buildFontMaps } from './pdfFonts.ts';
import { extractTextOperators } from './pdfOperators.ts';
import { inflatePdfStream, newLimits, streamsIn } from './pdfStreams.ts';

export const MAX_TEXT_PER_DOCUMENT = 12_000;

/**
 * The text that the pages of a PDF show, as one line, in the order of the file. Every search goes forward through the
 * file and none starts again, so that the time grows with its size alone. A file beyond the limits has no text.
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
    const shown = cleaned(extractTextOperators(content, fonts));
    if (shown) text += text ? ` ${shown}` : shown;
    if (text.length >= MAX_TEXT_PER_DOCUMENT) break;
  }
  return text;
}

// biome-ignore lint/suspicious/noControlCharactersInRegex: they stand between the words of some files
const BLANKS = /[\s\x01-\x1f]+/g;

const cleaned = (text: string) => text.replaceAll('\0', '').replace(BLANKS, ' ').trim();

/** What can be read of a file that shows no text, its own syntax among it. */
const printableFallback = (raw: string) => cleaned(raw.replace(/[^\s -~ÁÉÍÓÚÜÑáéíóúüñ]/g, ' '));
