const ACCENTS = /[\u0300-\u036f]/g;
const NON_ASCII = /[^\0-\x7f]/;

/** Folds case and accents for searches: "Café" becomes "cafe". */
export function plainText(text: string): string {
  const lowerCase = text.toLowerCase();
  return NON_ASCII.test(lowerCase) ? lowerCase.normalize('NFD').replace(ACCENTS, '') : lowerCase;
}

export const capitalized = (text: string) => text.charAt(0).toUpperCase() + text.slice(1);

/** The first characters of a text, by code points. Does not scan the rest of a long text. */
export const firstCharacters = (text: string, most: number): string[] =>
  [...text.slice(0, 2 * most)].slice(0, most);

/** True if a text has more characters than the maximum. */
export const isLonger = (text: string, most: number): boolean =>
  text.length > most && firstCharacters(text, most + 1).length > most;

/** Truncates a text to a number of bytes in UTF-8. */
export function firstBytes(text: string, most: number): string {
  const bytes = Buffer.from(text.slice(0, most)).subarray(0, most);
  // `stream` omits an incomplete character at the end.
  return new TextDecoder().decode(bytes, { stream: true });
}

/** Sort key for natural order: "ñ" comes after "n", and "Caja 2" before "Caja 10". */
export function sortText(text: string): string {
  const letters = plainText(text.replace(/ñ/gi, 'n~'));
  return letters.replace(/\d+/g, number => number.padStart(12, '0'));
}
