import { constants, inflateSync } from 'node:zlib';

/** Remaining budget for decompressing one file. Exceeding it throws a RangeError, as zlib does. */
export interface PdfLimits {
  bytes: number;
  codes: number;
}

/** Some programs map every code of each font, even unused ones. */
const MAX_CODES_PER_FONT = 65_536;

export const newLimits = (): PdfLimits => ({ bytes: 64 * 1024 * 1024, codes: 8 * MAX_CODES_PER_FONT });

/** Counts zlib's own memory per stream, because a small file can contain a million empty streams. */
const STREAM_OVERHEAD_BYTES = 4096;

/** Yields each text between a start and an end pattern, with the match of the start pattern. */
export function* between(text: string, start: RegExp, end: RegExp) {
  const [opening, closing] = [new RegExp(start, 'g'), new RegExp(end, 'g')];
  for (let found = opening.exec(text); found; found = opening.exec(text)) {
    closing.lastIndex = opening.lastIndex;
    const close = closing.exec(text);
    // If no end follows this start, none follows a later one. Searching for each would take quadratic time.
    if (!close) return;
    yield [text.slice(opening.lastIndex, close.index), found] as const;
    opening.lastIndex = closing.lastIndex;
  }
}

export const streamsIn = (raw: string) => between(raw, /stream(?:\r\n|\n|\r)/, /(?:\r\n|\n|\r)endstream/);

/** Decompresses a stream. Returns it unchanged if it is not compressed. */
export function inflatePdfStream(stream: string, limits: PdfLimits): string {
  const bytes = Buffer.from(stream, 'latin1');
  if (!isCompressed(bytes)) return stream;
  limits.bytes -= STREAM_OVERHEAD_BYTES;
  if (limits.bytes <= 0) throw new RangeError('the file has too many streams');
  try {
    const content = inflateSync(bytes, {
      maxOutputLength: limits.bytes,
      // Accepts an incomplete checksum: its last byte may be a carriage return that was taken for part of the line end.
      finishFlush: constants.Z_SYNC_FLUSH,
    });
    limits.bytes -= content.length;
    return content.toString('latin1');
  } catch (error) {
    if (error instanceof RangeError) throw error;
    return stream;
  }
}

/** Checks the zlib header, which is a thousand times faster than a failed decompression. */
const isCompressed = (bytes: Buffer) =>
  bytes.length > 2 && (bytes.readUInt8(0) & 15) === 8 && bytes.readUInt16BE(0) % 31 === 0;
