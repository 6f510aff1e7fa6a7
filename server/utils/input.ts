/** The text that a request sent; any other kind of value counts as missing. */
export function readText(value: unknown): string | undefined {
  return typeof value === 'string' ? value : undefined;
}

/** The key of a record that a request names, as a number or as a text; none when it cannot be one. */
export function readKey(value: unknown): number | undefined {
  const key = typeof value === 'string' ? Number(value) : value;
  return typeof key === 'number' && Number.isInteger(key) && key > 0 ? key : undefined;
}

/** The amount or quantity at the beginning of what a request sent, as in "2.5 kg"; none when there is none. */
export function readDecimal(value: unknown): number | undefined {
  const number = typeof value === 'string' ? Number.parseFloat(value) : value;
  return typeof number === 'number' && Number.isFinite(number) ? number : undefined;
}
