const ACCENTS = /[\u0300-\u036f]/g;
const BEYOND_ASCII = /[^\0-\x7f]/;

/** A text without capitals and accents, as one types it into a search: "Café" becomes "cafe". */
export function plainText(text: string): string {
  const small = text.toLowerCase();
  return BEYOND_ASCII.test(small) ? small.normalize('NFD').replace(ACCENTS, '') : small;
}

export const capitalized = (text: string) => text.charAt(0).toUpperCase() + text.slice(1);

/** The first characters of a text. No more of it is looked at, however long it is. */
export const firstCharacters = (text: string, most: number): string[] =>
  [...text.slice(0, 2 * most)].slice(0, most);

/** Whether a text has more characters than that. */
export const isLonger = (text: string, most: number): boolean =>
  text.length > most && firstCharacters(text, most + 1).length > most;

/** As much of a text as fits into so many bytes. */
export function firstBytes(text: string, most: number): string {
  const bytes = Buffer.from(text.slice(0, most)).subarray(0, most);
  // A letter that was cut in two is left out.
  return new TextDecoder().decode(bytes, { stream: true });
}

/** A text whose letters compare as people sort names: "ñ" comes after "n", and "Caja 2" before "Caja 10". */
export function sortText(text: string): string {
  const letters = plainText(text.replace(/ñ/gi, 'n~'));
  return letters.replace(/\d+/g, number => number.padStart(12, '0'));
}
