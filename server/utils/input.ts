/** Returns a text from request input; undefined for other types. */
export function readText(value: unknown): string | undefined {
  return typeof value === 'string' ? value : undefined;
}

/** Reads a record key from a number or text. Returns undefined if it is not a positive integer. */
export function readKey(value: unknown): number | undefined {
  const key = readNumber(value) ?? 0;
  return Number.isInteger(key) && key > 0 ? key : undefined;
}

/** Reads the number at the beginning of a text, as in "2.5 kg". Returns undefined if there is none. */
export function readDecimal(value: unknown): number | undefined {
  const number = typeof value === 'string' ? Number.parseFloat(value) : value;
  return typeof number === 'number' && Number.isFinite(number) ? number : undefined;
}

/** Reads a number, or a text that contains nothing else. Returns undefined for other input. */
export function readNumber(value: unknown): number | undefined {
  const number = typeof value === 'string' && value.trim() !== '' ? Number(value) : value;
  return typeof number === 'number' && Number.isFinite(number) ? number : undefined;
}

/** Reads a list of records. Returns an empty one for other input. */
export const readList = (value: unknown): JsonRecord[] => (Array.isArray(value) ? value.filter(Boolean) : []);

/** Reads a boolean from words such as "yes" or "1". Returns the fallback if the value is missing. */
export function readFlag<Fallback>(
  value: unknown,
  fallback: Fallback,
  yes = /^(true|1|yes|si)$/i,
): boolean | Fallback {
  return (value ?? '') === '' ? fallback : yes.test(String(value));
}

/** Converts a name to a code: "Caja Menor" becomes "caja_menor". */
export function normalizeCode(value: unknown): string {
  const words = trimmedText(value)
    .toLowerCase()
    .match(/[a-z0-9]+/g);
  return words?.join('_') ?? '';
}

export type JsonRecord = Record<string, unknown>;

/** Returns the value if it is a plain object, otherwise an empty object. */
export const asJsonRecord = (value: unknown): JsonRecord =>
  typeof value === 'object' && value !== null && !Array.isArray(value) ? (value as JsonRecord) : {};

/** Converts a text or number to a trimmed text. Objects and lists count as missing. */
export const trimmedText = (value: unknown, missing = ''): string =>
  typeof value === 'object' ? missing : String(value ?? missing).trim();

/** The first of these values that is not blank, for a text that requests send under several names. Null without any. */
export const firstText = (...values: unknown[]): string | null =>
  values.map(value => trimmedText(value)).find(Boolean) ?? null;

/** Copies an object with only the given members. */
export const pick = <Values extends object, Name extends keyof Values>(
  values: Values,
  names: readonly Name[],
) => Object.fromEntries(names.map(name => [name, values[name]])) as Pick<Values, Name>;

/** Copies an object without members that are undefined, null or empty. */
export const omitEmpty = <Values extends object>(values: Values) =>
  Object.fromEntries(Object.entries(values).filter(([, value]) => (value ?? '') !== '')) as Partial<Values>;
