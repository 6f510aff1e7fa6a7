import { expect, test } from 'vitest';
import { BusyError } from '../../server/lib/errors.ts';
import { Turnstile } from '../../server/lib/turnstile.ts';

test('a queue that is full turns away whoever comes next, and lets people in again when it has moved', async () => {
  const turnstile = new Turnstile(2, 3);
  const end = Promise.withResolvers<string>();
  const admitted = Array.from({ length: 5 }, () => turnstile.pass(() => end.promise));
  await expect(turnstile.pass(() => 'late')).rejects.toThrow(BusyError);
  end.resolve('done');
  expect(await Promise.all(admitted)).toEqual(Array(5).fill('done'));
  expect(await turnstile.pass(() => 'late')).toBe('late');
});
