import { expect, test } from 'vitest';
import { extractNumber } from '../../server/services/catalog/weightParser.ts';

test('of many patterns that never come to an end, two at a time keep a processor busy', async () => {
  const started = performance.now();
  const endless = { parser_mode: 'regex', parser_regex: '(\\d+)+$' };
  const ends = [1, 2, 3, 4].map(async () => {
    await expect(extractNumber(`${'1'.repeat(40)}x`, endless)).rejects.toThrow('Parser regex takes too long');
    return performance.now() - started;
  });
  const [, , third = 0] = (await Promise.all(ends)).toSorted((a, b) => a - b);
  expect(third).toBeGreaterThan(1900);
});
