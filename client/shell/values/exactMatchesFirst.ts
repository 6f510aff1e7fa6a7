/**
 * Sorts search results: items with exactly the searched name or code come first, so that a search for "A1" does not
 * begin with "A10". Text and names are normalized by `foldText`.
 */
export function exactMatchesFirst<Item>(
  found: Item[],
  text: string,
  namesOf: (item: Item) => readonly string[],
): Item[] {
  const isExact = (item: Item) => namesOf(item).includes(text);
  return text === '' ? found : [...found.filter(isExact), ...found.filter(item => !isExact(item))];
}
