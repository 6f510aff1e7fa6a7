import { foldText } from './foldText.ts';

/** Cache, because `foldText` takes longer than the search, and a shop can have thousands of products. */
const searchTexts = new WeakMap<object, string>();

/** Normalized text in which a list on the device searches for a row. A row always needs the same `textsOf`. */
export function searchTextOf<Row extends object>(
  row: Row,
  textsOf: (row: Row) => readonly (string | null | undefined)[],
): string {
  const text = searchTexts.get(row) ?? foldText(textsOf(row).join('\n'));
  searchTexts.set(row, text);
  return text;
}
