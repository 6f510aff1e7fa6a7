import type { Request, Response } from 'express';
import { expect, test } from 'vitest';
import { trimRequestData } from '../../server/middleware/trimRequestData.ts';

test('a body is trimmed in place, because a copy of a large one would be slow', () => {
  const list = [1, ' 2 ', { name: ' Ana ' }];
  const body = { list, notes: ' None' };
  const request = { body, query: {}, params: {}, get: () => '' } as unknown as Request;
  trimRequestData(request, {} as Response, () => {});
  expect(request.body).toBe(body);
  expect(body.list).toBe(list);
  expect(body).toEqual({ list: [1, '2', { name: 'Ana' }], notes: 'None' });
});
