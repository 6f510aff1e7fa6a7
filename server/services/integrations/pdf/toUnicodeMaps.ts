import { parseToUnicodeCMap, type ToUnicodeMap } from './pdfCMaps.ts';
import { between, inflatePdfStream, type PdfLimits, streamsIn } from './pdfStreams.ts';

/** ToUnicode maps by the font names used in pages. Fonts without a map use plain characters. */
export type FontMaps = Map<string, ToUnicodeMap>;

export function buildFontMaps(raw: string, limits: PdfLimits): FontMaps {
  const mapsOfObjects = readMaps(getPdfObjects(raw), limits);
  const fonts: FontMaps = new Map();
  if (mapsOfObjects.size === 0) return fonts;
  for (const [, name = '', object = ''] of raw.matchAll(/\/(F[A-Za-z\d]+)\s+(\d+)\s+0\s+R/g)) {
    const map = mapsOfObjects.get(object);
    if (map) fonts.set(name, map);
  }
  return fonts;
}

/** Contents between "obj" and "endobj", by object number. */
function getPdfObjects(raw: string): Map<string, string> {
  const objects = new Map<string, string>();
  // A lookbehind after the literal avoids quadratic time on long sequences of digits.
  const head = /obj(?<=(\d+)\s+0\s+obj)/;
  for (const [body, found] of between(raw, head, /endobj/)) objects.set(found[1] ?? '', body);
  return objects;
}

/** ToUnicode maps by the number of the font object. Several fonts can share a map. */
function readMaps(objects: Map<string, string>, limits: PdfLimits): FontMaps {
  const read = new Map<string, ToUnicodeMap | undefined>();
  const maps: FontMaps = new Map();
  for (const [number, body] of objects) {
    const reference = /\/ToUnicode\s+(\d+)\s+0\s+R/.exec(body)?.[1];
    if (!reference) continue;
    if (!read.has(reference)) {
      const content = getStreamContent(objects.get(reference) ?? '', limits);
      read.set(reference, content ? parseToUnicodeCMap(content, limits) : undefined);
    }
    const map = read.get(reference);
    if (map) maps.set(number, map);
  }
  return maps;
}

function getStreamContent(body: string, limits: PdfLimits): string {
  const [first] = streamsIn(body);
  return first ? inflatePdfStream(first[0], limits) : '';
}
