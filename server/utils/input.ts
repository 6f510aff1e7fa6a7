/** The text that a request sent; any other kind of value counts as missing. */
export function readText(value: unknown): string | undefined {
  return typeof value === 'string' ? value : undefined;
}

/** The key of a record that a request names, as a number or as a text; none when it cannot be one. */
export function readKey(value: unknown): number | undefined {
  const key = readNumber(value) ?? 0;
  return Number.isInteger(key) && key > 0 ? key : undefined;
}

/** The amount or quantity at the beginning of what a request sent, as in "2.5 kg"; none when there is none. */
export function readDecimal(value: unknown): number | undefined {
  const number = typeof value === 'string' ? Number.parseFloat(value) : value;
  return typeof number === 'number' && Number.isFinite(number) ? number : undefined;
}

/** The number that a request sent, as a number or as a text of nothing else; none when it is neither. */
export function readNumber(value: unknown): number | undefined {
  const number = typeof value === 'string' && value.trim() !== '' ? Number(value) : value;
  return typeof number === 'number' && Number.isFinite(number) ? number : undefined;
}

/** Whether a request said yes, in one of the words that count; the fallback when it said nothing. */
export function readFlag<Fallback>(
  value: unknown,
  fallback: Fallback,
  yes = /^(true|1|yes|si)$/i,
): boolean | Fallback {
  return (value ?? '') === '' ? fallback : yes.test(String(value));
}

/** A name as a code: "Caja Menor" becomes "caja_menor". */
export function normalizeCode(value: unknown): string {
  const words = writtenText(value)
    .toLowerCase()
    .match(/[a-z0-9]+/g);
  return words?.join('_') ?? '';
}

export type JsonRecord = Record<string, unknown>;

/** The value itself when it is a record, else an empty one. */
export const recordOf = (value: unknown): JsonRecord =>
  typeof value === 'object' && value !== null && !Array.isArray(value) ? (value as JsonRecord) : {};

/** What was sent as one text without blanks around it; a number is one too, a record or a list is missing. */
export const writtenText = (value: unknown, missing = ''): string =>
  typeof value === 'object' ? missing : String(value ?? missing).trim();

/** These members of a record. */
export const pick = <Values extends object, Name extends keyof Values>(
  values: Values,
  names: readonly Name[],
) => Object.fromEntries(names.map(name => [name, values[name]])) as Pick<Values, Name>;

/** The record without the members that are null or empty. */
export const filled = <Values extends object>(values: Values) =>
  Object.fromEntries(Object.entries(values).filter(([, value]) => (value ?? '') !== '')) as Partial<Values>;
