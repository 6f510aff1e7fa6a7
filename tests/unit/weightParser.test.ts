import { expect, test, vi } from 'vitest';
import { extractNumber } from '../../server/services/catalog/weightParser.ts';

test('of many patterns that never come to an end, two at a time keep a processor busy', async () => {
  const started = vi.fn();
  process.on('worker', started);
  const limit = new AbortController();
  const begun = vi.spyOn(AbortSignal, 'timeout').mockReturnValue(limit.signal);

  const endless = { parser_mode: 'regex', parser_regex: '(\\d+)+$' };
  const searches = Array.from({ length: 4 }, () => extractNumber(`${'1'.repeat(40)}x`, endless));
  await expect.poll(() => begun).toHaveBeenCalledTimes(2);
  expect(started).toHaveBeenCalledTimes(2);
  limit.abort();
  for (const { status } of await Promise.allSettled(searches)) expect(status).toBe('rejected');
  expect(started).toHaveBeenCalledTimes(4);
});
