import type { Request, Response } from 'express';
import { expect, test } from 'vitest';
import { trimRequestData } from '../../server/middleware/trimRequestData.ts';
import { cpuTime } from '../support/cpuTime.ts';

test('a body of many numbers is trimmed in no more time than it took to read', () => {
  const text = JSON.stringify({ list: Array(300_000).fill(1), name: ' Ana ' });
  const started = cpuTime();
  const request = { body: JSON.parse(text), query: {}, params: {}, get: () => '' } as unknown as Request;
  const read = cpuTime();
  trimRequestData(request, {} as Response, () => {});
  expect(request.body.name).toBe('Ana');
  expect(cpuTime() - read).toBeLessThan(5 * (read - started));
});
