import { expect, test } from 'vitest';
import { plainText, sortText } from '../../server/utils/text.ts';

test('a search needs neither capitals nor accents', () => {
  expect(['CAFÉ', 'Ángela', 'pingüino', 'Ñandú 3'].map(plainText)).toEqual([
    'cafe',
    'angela',
    'pinguino',
    'nandu 3',
  ]);
});

test('names are sorted alphabetically, with Ñ after N, and their numbers by value', () => {
  const names = ['Caja', 'Caja 2', 'caja 10', 'Nuez', 'nylon', 'Ñame', 'ñandú', 'Oca'];
  const key = (name: string) => [sortText(name), name] as const;
  const sorted = names
    .toReversed()
    .map(key)
    .sort(([a], [b]) => (a < b ? -1 : 1));
  expect(sorted.map(([, name]) => name)).toEqual(names);
});
