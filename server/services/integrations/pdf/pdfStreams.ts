import { constants, inflateSync } from 'node:zlib';

/** How much one file may still unfold to. Whoever takes more gets a RangeError, as from zlib itself. */
export interface PdfLimits {
  bytes: number;
  codes: number;
}

/** Some programs map every code of each font, whatever the text uses. */
const CODES_OF_FONT = 65_536;

export const newLimits = (): PdfLimits => ({ bytes: 64 * 1024 * 1024, codes: 8 * CODES_OF_FONT });

/** The memory that zlib takes for itself counts too: a small file can hold a million streams of nothing. */
const COST_OF_STREAM = 4096;

/** What stands between two marks, each time, and what was found as the first one. */
export function* between(text: string, start: RegExp, end: RegExp) {
  const [opening, closing] = [new RegExp(start, 'g'), new RegExp(end, 'g')];
  for (let found = opening.exec(text); found; found = opening.exec(text)) {
    closing.lastIndex = opening.lastIndex;
    const close = closing.exec(text);
    // Without an end for this one there is none for any later one.
    if (!close) return;
    yield [text.slice(opening.lastIndex, close.index), found] as const;
    opening.lastIndex = closing.lastIndex;
  }
}

export const streamsIn = (raw: string) => between(raw, /stream(?:\r\n|\n|\r)/, /(?:\r\n|\n|\r)endstream/);

/** The stream as it was before its compression, or as it is when it was not compressed. */
export function inflatePdfStream(stream: string, limits: PdfLimits): string {
  const bytes = Buffer.from(stream, 'latin1');
  if (!isCompressed(bytes)) return stream;
  limits.bytes -= COST_OF_STREAM;
  if (limits.bytes <= 0) throw new RangeError('the file has too many streams');
  try {
    const content = inflateSync(bytes, {
      maxOutputLength: limits.bytes,
      // The checksum may lack its last byte: a carriage return there passes for a part of the line end.
      finishFlush: constants.Z_SYNC_FLUSH,
    });
    limits.bytes -= content.length;
    return content.toString('latin1');
  } catch (error) {
    if (error instanceof RangeError) throw error;
    return stream;
  }
}

/** Whether the first two bytes are those of zlib. To try and fail would take a thousand times as long. */
const isCompressed = (bytes: Buffer) =>
  bytes.length > 2 && (bytes.readUInt8(0) & 15) === 8 && bytes.readUInt16BE(0) % 31 === 0;
