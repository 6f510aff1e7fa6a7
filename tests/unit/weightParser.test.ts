/*
 * Checks that slow parser patterns of six companies end with an error while a seventh still gets
 * its weight.
 */
import { expect, test } from 'vitest';
import { runAsCaller } from '../../server/lib/fairSemaphore.ts';
import { extractNumber } from '../../server/services/catalog/weightParser.ts';

test('patterns that never finish do not block the scales of other companies', async () => {
  const search = (company: number, raw: string, parser_regex: string) =>
    runAsCaller(company, () => extractNumber(raw, { parser_mode: 'regex', parser_regex }));
  // Catching at once turns each rejection into its message, so none stays unhandled while company
  // 7 is awaited.
  const endless = Array.from({ length: 6 }, (_, company) =>
    search(company + 1, `${'1'.repeat(40)}x`, '(\\d+)+$').catch(({ message }) => message),
  );
  expect(await search(7, 'ST 12,5 kg', '([\\d,]+) kg')).toBe(12.5);
  expect(await Promise.all(endless)).toEqual(Array(6).fill('Parser regex takes too long'));
});
