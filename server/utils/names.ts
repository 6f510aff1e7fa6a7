const ACCENTS = /[\u0300-\u036f]/g;
const BEYOND_ASCII = /[^\0-\x7f]/;

/** A text without capitals and accents, as one types it into a search: "Café" becomes "cafe". */
export function plainText(text: string): string {
  const small = text.toLowerCase();
  return BEYOND_ASCII.test(small) ? small.normalize('NFD').replace(ACCENTS, '') : small;
}

/** A text whose letters compare as people sort names: "ñ" comes after "n", and "Caja 2" before "Caja 10". */
export function sortText(text: string): string {
  const letters = plainText(text.replace(/ñ/gi, 'n~'));
  return letters.replace(/\d+/g, number => number.padStart(12, '0'));
}
