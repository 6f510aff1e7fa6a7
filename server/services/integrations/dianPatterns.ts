/** Values in documents of the tax authority that always follow the same words. Empty texts if not found. */
export type DianPatternData = ReturnType<typeof extractDianPatternData>;

/**
 * This and DAY bring their own capturing group, because find returns the first group of a pattern.
 * RESOLUTION_NUMBER has none, so it can stand before or after a value without shifting the groups.
 */
const UUID = '([\\da-f]{8}-[\\da-f]{4}-[\\da-f]{4}-[\\da-f]{4}-[\\da-f]{12})';
const DAY = '(\\d{2}-\\d{2}-\\d{4})';
const RESOLUTION_NUMBER = 'N[uú]meroResoluci[oó]n';

/** Extracts the values from the documents' texts, ignoring white space and quotation marks between characters. */
export function extractDianPatternData(texts: string[]) {
  // Labels and values stick together afterwards, "Clave técnica" becoming "Clavetécnica", so the
  // patterns below contain no spaces. NFC joins a letter and its separate accent into the one
  // character that classes such as [eé] expect.
  const text = texts
    .join('\n')
    .normalize('NFC')
    .replace(/[\s"“”]/g, '');
  // The first match in the joined texts wins, so the order of the documents matters if both
  // contain a value.
  const find = (pattern: string) => new RegExp(pattern, 'i').exec(text)?.[1] ?? '';

  const technical_key = find('Clavet[eé]cnica([\\da-f]{40,64})');
  const software = {
    identifier: find(`Identificaci[oó]n${UUID}`) || find(`softwareId=${UUID}`),
    pin: find('Pin(\\d{4,12})'),
    technical_key,
    test_set_id: find(`TestSetId\\)?=?${UUID}`),
    url: '',
  };
  const date_from = toIsoDate(find(`Fechadesde${DAY}`));
  // Without spaces, nothing but the next label shows where the prefix ends:
  // "PrefijoABCNúmeroResolución" gives "ABC".
  const numbering = {
    resolution: find(`${RESOLUTION_NUMBER}(\\d{6,})`),
    prefix: find(`Prefijo([a-z\\d]{1,12})${RESOLUTION_NUMBER}`),
    from: find('Rangodesde\\*?(\\d+)'),
    to: find('Rangohasta\\*?(\\d+)'),
    date_from,
    date_to: toIsoDate(find(`Fechahasta${DAY}`)),
  };
  const { identifier, pin, test_set_id } = software;
  return {
    company: {},
    industry: {},
    software,
    resolution: { type_document_id: '1', ...numbering, resolution_date: date_from, technical_key },
    confidence: {
      software: confidenceOf([identifier, pin, technical_key, test_set_id], 3),
      resolution: confidenceOf(Object.values(numbering), 4),
    },
    missing: [] as string[],
  };
}

/**
 * Turns "19-01-2024" into "2024-01-19". An empty text stays empty.
 */
const toIsoDate = (day: string) => day.split('-').reverse().join('-');

/**
 * All or nothing: three of the four software values, or four of the six numbering values, give
 * 0.95, and fewer give 0.
 */
const confidenceOf = (values: string[], enough: number) =>
  values.filter(Boolean).length >= enough ? 0.95 : 0;
